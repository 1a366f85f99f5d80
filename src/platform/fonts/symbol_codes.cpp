#include "platform/fonts/symbol_codes.h"

#include <string>

#include "platform/text/unicode.h"

namespace vexa {
namespace {

// clang-format off
constexpr const char32_t* kSymbol =
    U"! ∀ # ∃ % & ∋ ( ) ∗ + , − . / "  // 20
    U"0 1 2 3 4 5 6 7 8 9 : ; < = > ? "  // 30
    U"≅ Α Β Χ Δ Ε Φ Γ Η Ι ϑ Κ Λ Μ Ν Ο "  // 40
    U"Π Θ Ρ Σ Τ Υ ς Ω Ξ Ψ Ζ [ ∴ ] ⊥ _ "  // 50
    U"‾ α β χ δ ε φ γ η ι ϕ κ λ μµ ν ο "  // 60
    U"π θ ρ σ τ υ ϖ ω ξ ψ ζ { | } ∼ � "  // 70
    U"� � � � � � � � � � � � � � � � "  // 80
    U"� � � � � � � � � � � � � � � � "  // 90
    U"€ ϒ ′ ≤ ⁄ ∞ ƒ ♣ ♦ ♥ ♠ ↔ ← ↑ → ↓ "  // A0
    U"° ± ″ ≥ × ∝ ∂ • ÷ ≠ ≡ ≈ … ⏐| ⎯— ↵ "  // B0
    U"ℵ ℑ ℜ ℘ ⊗ ⊕ ∅ ∩ ∪ ⊃ ⊇ ⊄ ⊂ ⊆ ∈ ∉ "  // C0
    U"∠ ∇ ® © ™ ∏ √ ⋅· ¬ ∧ ∨ ⇔ ⇐ ⇑ ⇒ ⇓ "  // D0
    U"◊ 〈⟨ ® © ™ ∑ ⎛ ⎜ ⎝ ⎡ ⎢ ⎣ ⎧ ⎨ ⎩ ⎪ "  // E0
    U"� 〉⟩ ∫ ⌠ ⎮ ⌡ ⎞ ⎟ ⎠ ⎤ ⎥ ⎦ ⎫ ⎬ ⎭ �";

constexpr const char32_t* kWingdings =
    U"🖉✎ ✂ ✁✂ 👓 🕭 🕮 🕯 🕿☎ ✆ 🖂✉ 🖃✉ 📪 📫 📬 📭 "  // 20
    U"📁 📂 📄 🗏 🗐 🗄 ⌛ 🖮⌨ 🖰 🖲 🖳 🖴 🖫 🖬 ✇ ✍ "  // 30
    U"🖎✍ ✌ 👌 👍 👎 ☜ ☞ ☝ ☟ 🖐 ☺ 😐 ☹ 💣 ☠ 🏳⚐ "  // 40
    U"🏱⚑ ✈ ☼ 💧 ❄ 🕆✝ ✞ 🕈 ✠ ✡ ☪ ☯ ॐ ☸ ♈ ♉ "  // 50
    U"♊ ♋ ♌ ♍ ♎ ♏ ♐ ♑ ♒ ♓ 🙰& 🙵& ● 🔾❍ ■ □ "  // 60
    U"🞐□ ❑ ❒ ⬧♦ ⧫ ◆ ❖ ⬥◆ ⌧ ⮹⍓ ⌘ 🏵❀ 🏶✿ 🙶❝ 🙷❞ ▯ "  // 70
    U"⓪ ① ② ③ ④ ⑤ ⑥ ⑦ ⑧ ⑨ ⑩ ⓿ ❶ ❷ ❸ ❹ "  // 80
    U"❺ ❻ ❼ ❽ ❾ ❿ 🙢❧ 🙠❧ 🙡☙ 🙣☙ 🙞❧ 🙜❧ 🙝☙ 🙟☙ · • "  // 90
    U"⬝▪ ⭘○ 🞆○ 🞈○ 🞊◉ 🞋◎ 🔿❍ ▪ 🞎□ 🟀▲ 🟁✦ ★ 🟋✶ 🟏✴ 🟓✹ 🟑✵ "  // A0
    U"⯐ ⌖ ⯎⟡ ⯏⌑ ⯑? ✪ ✰ 🕐 🕑 🕒 🕓 🕔 🕕 🕖 🕗 🕘 "  // B0
    U"🕙 🕚 🕛 ⮰↲ ⮱↳ ⮲↰ ⮳↱ ⮴↰ ⮵↱ ⮶↲ ⮷↴ 🙪 🙫 🙕 🙔 🙗 "  // C0
    U"🙖 🙐 🙑 🙒 🙓 ⌫ ⌦ ⮘ ⮚➢ ⮙ ⮛ ⮈ ⮊➲ ⮉ ⮋ 🡨← "  // D0
    U"🡪→ 🡩↑ 🡫↓ 🡬↖ 🡭↗ 🡯↙ 🡮↘ 🡸← 🡺➔ 🡹↑ 🡻↓ 🡼↖ 🡽↗ 🡿↙ 🡾↘ ⇦ "  // E0
    U"⇨ ⇧ ⇩ ⬄⇔ ⇳ ⬁ ⬀ ⬃ ⬂ 🢬▭ 🢭▭ 🗶✗ 🗸✓ 🗷☒ 🗹☑ ⊞";

constexpr const char32_t* kWingdings2 =
    U"🖊✎ 🖋✒ 🖌 🖍 ✄ ✀✂ 🕾☏ 🕽✆ 🗅 🗆 🗇 🗈 🗉 🗊 🗋 "  // 20
    U"🗌 🗍 📋 🗑 🗔 🖵 🖶 🖷 🖸 🖭 🖯 🖱 🖒 🖓 🖘☜ 🖙☞ "  // 30
    U"🖚☚ 🖛☛ 👈☜ 👉☞ 🖜☚ 🖝☛ 🖞☝ 🖟☟ 🖠☝ 🖡☟ 👆☝ 👇☟ 🖢☝ 🖣☟ 🖑 🗴✗ "  // 40
    U"🗸✓ 🗵☒ ☑ ☒ ☒ ⮾⊗ ⮿⊗ 🛇⊘ ⦸⊘ 🙱& 🙴& 🙲& 🙳& ‽ 🙹‽ 🙺‽ "  // 50
    U"🙻‽ 🙦 🙤 🙥 🙧 🙚 🙘 🙙 🙛 ⓪ ① ② ③ ④ ⑤ ⑥ "  // 60
    U"⑦ ⑧ ⑨ ⑩ ⓿ ❶ ❷ ❸ ❹ ❺ ❻ ❼ ❽ ❾ ❿ � "  // 70
    U"☉ 🌕○ ☽ ☾ ⸿ ✝ 🕇✝ 🕜 🕝 🕞 🕟 🕠 🕡 🕢 🕣 🕤 "  // 80
    U"🕥 🕦 🕧 🙨 🙩 ⋅ 🞄• ⦁• ● ● 🞅○ 🞇○ 🞉○ ⊙ ⦿◉ 🞌▪ "  // 90
    U"🞍▪ ◾▪ ■ □ 🞑□ 🞒□ 🞓□ 🞔□ ▣ 🞕▣ 🞖▣ 🞗⋄ 🞘◆ ⬩◆ ⬥◆ ◇ "  // A0
    U"🞚◇ ◈ 🞛◈ 🞜◈ 🞝⋄ 🞞♦ ⬪♦ ⬧♦ ◊ 🞠◊ ◖ ◗ ⯊◓ ⯋◒ ⯀■ ⯁◆ "  // B0
    U"⬟ ⯂ ⬣ ⬢ ⯃ ⯄ 🞡+ 🞢+ 🞣+ 🞤✚ 🞥✚ 🞦✚ 🞧✚ 🞨× 🞩× 🞪✕ "  // C0
    U"🞫✕ 🞬✖ 🞭✖ 🞮✖ 🞯∗ 🞰∗ 🞱∗ 🞲✱ 🞳✱ 🞴✱ 🞵✲ 🞶✳ 🞷✳ 🞸✳ 🞹✺ 🞺✺ "  // D0
    U"🞻✺ 🞼✺ 🞽✺ 🞾✺ 🞿✺ � � � � � � � � � � �";

constexpr const char32_t* kWingdings3 =
    U"⭠← ⭢→ ⭡↑ ⭣↓ ⭦↖ ⭧↗ ⭩↙ ⭨↘ ⭰⇤ ⭲⇥ ⭱⤒ ⭳⤓ ⭶ ⭸ ⭻ "  // 20
    U"⭽ ⭤↔ ⭥↕ ⭪⇠ ⭬⇢ ⭫⇡ ⭭⇣ ⭍↯ ⮠↲ ⮡↳ ⮢↰ ⮣↱ ⮤↰ ⮥↱ ⮦↵ ⮧↴ "  // 30
    U"⮐ ⮑ ⮒ ⮓ ⮀⇄ ⮃⇅ ⭾⇤ ⭿ ⮄⇇ ⮆⇉ ⮅⇈ ⮇⇊ ⮏ ⮍ ⮎ ⮌ "  // 40
    U"⭮↻ ⭯↺ ⎋ ⌤ ⌃ ⌥ ⎵ ⍽ ⇪ ⮸ 🢠⇦ 🢡⇨ 🢢⇧ 🢣⇩ 🢤⇦ 🢥⇨ "  // 50
    U"🢦⇧ 🢧⇩ 🢨⇦ 🢩⇨ 🢪⇧ 🢫⇩ 🡐← 🡒→ 🡑↑ 🡓↓ 🡔↖ 🡕↗ 🡗↙ 🡖↘ 🡘↔ 🡙↕ "  // 60
    U"▲ ▼ △ ▽ ◀ ▶ ◁ ▷ ◣ ◢ ◤ ◥ 🞀◂ 🞂▸ 🞁▴ � "  // 70
    U"🞃▾ ⯅▲ ⯆▼ ⯇◀ ⯈▶ ⮜ ⮞➤ ⮝ ⮟ � � � � � � �";

constexpr const char32_t* kWebdings =
    U"🕷 🕸 🕲 🕶 🏆 🎖 🖇 🗨 🗩 🗰 🗱 🌶 🎗 🙾& 🙼& "  // 20
    U"🗕 🗖 🗗 ⏴◀ ⏵▶ ⏶▲ ⏷▼ ⏪ ⏩ ⏮ ⏭ ⏸ ⏹■ ⏺● 🗚 🗳 "  // 30
    U"🛠⚒ 🏗 🏘 🏙 🏚 🏜 🏭 🏛 🏠⌂ 🏖 🏝 🛣 🔍 🏔 👁 👂 "  // 40
    U"🏞 🏕 🛤 🏟 🛳 🕬 🕫 🕨 🔈 🎔 🎕 🗬 🙽& 🗭 🗪 🗫 "  // 50
    U"⮔ ✔ 🚲 ⬜□ 🛡 📦 🛱 ⬛■ 🚑 🛈ⓘ 🛩✈ 🛰 🟈✦ 🕴 ⬤● 🛥 "  // 60
    U"🚔 🗘↻ 🗙✕ ❓? 🛲 🚇 🚍 ⛳⚑ 🛇⊘ ⊖ 🚭 🗮 ⏐| 🗯 🗲⚡ � "  // 70
    U"🚹♂ 🚺♀ 🛉 🛊 🚼 👽 🏋 ⛷ 🏂 🏌 🏊 🏄 🏍 🏎 🚘 🗠 "  // 80
    U"🛢 💰 🏷 💳 👪 🗡 🗢 🗣 ✯ 🖄✉ 🖅 🖃✉ 🖆 🖹 🖺 🖻 "  // 90
    U"🕵 🕰 🖽 🖾 📋 🗒 🗓 📖 📚 🗞 🗟 🗃 🗂 🖼 🎭 🎜♫ "  // A0
    U"🎘 🎙 🎧 💿 🎞 📷 🎟 🎬 📽 📹 📾 📻 🎚 🎛 📺 💻 "  // B0
    U"🖥 🖦 🖧 🕹 🎮 🕻✆ 🕼 📟 🖁 🖀 🖨 🖩 🖿 🖪 🗜 🔒 "  // C0
    U"🔓 🗝 📥 📤 🕳 🌣☼ 🌤 🌥 🌦 ☁ 🌧 🌨 🌩 🌪 🌬 🌫 "  // D0
    U"🌜☾ 🌡 🛋 🛏 🍽 🍸 🛎 🛍 Ⓟ ♿ 🛆 🖈 🎓 🗤 🗥 🗦 "  // E0
    U"🗧 🛪 🐿 🐦 🐟 🐕 🐈 🙬 🙮 🙭 🙯 🗺 🌍 🌏 🌎 🕊";

constexpr const char32_t* kDingbats =
    U"✁ ✂ ✃ ✄ ☎ ✆ ✇ ✈ ✉ ☛ ☞ ✌ ✍ ✎ ✏ "  // 20
    U"✐ ✑ ✒ ✓ ✔ ✕ ✖ ✗ ✘ ✙ ✚ ✛ ✜ ✝ ✞ ✟ "  // 30
    U"✠ ✡ ✢ ✣ ✤ ✥ ✦ ✧ ★ ✩ ✪ ✫ ✬ ✭ ✮ ✯ "  // 40
    U"✰ ✱ ✲ ✳ ✴ ✵ ✶ ✷ ✸ ✹ ✺ ✻ ✼ ✽ ✾ ✿ "  // 50
    U"❀ ❁ ❂ ❃ ❄ ❅ ❆ ❇ ❈ ❉ ❊ ❋ ● ❍ ■ ❏ "  // 60
    U"❐ ❑ ❒ ▲ ▼ ◆ ❖ ◗ ❘ ❙ ❚ ❛ ❜ ❝ ❞ � "  // 70
    U"❨ ❩ ❪ ❫ ❬ ❭ ❮ ❯ ❰ ❱ ❲ ❳ ❴ ❵ � � "  // 80
    U"� � � � � � � � � � � � � � � � "  // 90
    U"� ❡ ❢ ❣ ❤ ❥ ❦ ❧ ♣ ♦ ♥ ♠ ① ② ③ ④ "  // A0
    U"⑤ ⑥ ⑦ ⑧ ⑨ ⑩ ❶ ❷ ❸ ❹ ❺ ❻ ❼ ❽ ❾ ❿ "  // B0
    U"➀ ➁ ➂ ➃ ➄ ➅ ➆ ➇ ➈ ➉ ➊ ➋ ➌ ➍ ➎ ➏ "  // C0
    U"➐ ➑ ➒ ➓ ➔ → ↔ ↕ ➘ ➙ ➚ ➛ ➜ ➝ ➞ ➟ "  // D0
    U"➠ ➡ ➢ ➣ ➤ ➥ ➦ ➧ ➨ ➩ ➪ ➫ ➬ ➭ ➮ ➯ "  // E0
    U"� ➱ ➲ ➳ ➴ ➵ ➶ ➷ ➸ ➹ ➺ ➻ ➼ ➽ ➾ �";
// clang-format on

constexpr OpenSymbolRange kWingdingsInOpenSymbol[] = {
    {0x21, 0x22, 0xE400}, {0x28, 0x28, 0xE407}, {0x2A, 0x2B, 0xE409}, {0x3C, 0x3D, 0xE41B},
    {0x3F, 0x40, 0xE41D}, {0x4A, 0x4C, 0xE425}, {0x4E, 0x4E, 0xE429}, {0x51, 0x51, 0xE42C},
    {0x54, 0x56, 0xE42E}, {0x58, 0x59, 0xE432}, {0x5D, 0x5D, 0xE434}, {0x6C, 0x77, 0xE437},
    {0x7B, 0x7E, 0xE444}, {0x80, 0x95, 0xE448}, {0x9E, 0xA3, 0xE466}, {0xA6, 0xB6, 0xE46E},
    {0xC3, 0xCA, 0xE48B}, {0xCD, 0xD4, 0xE495}, {0xD7, 0xFE, 0xE49D}};

constexpr OpenSymbolRange kWingdings2InOpenSymbol[] = {
    {0x21, 0x21, 0xE503}, {0x25, 0x26, 0xE504}, {0x28, 0x28, 0xE507}, {0x3E, 0x4D, 0xE51D},
    {0x4F, 0x54, 0xE52E}, {0x6A, 0x73, 0xE548}, {0x74, 0x7E, 0xE552}, {0x85, 0x86, 0xE55E},
    {0x97, 0x9C, 0xE570}, {0x9F, 0xA3, 0xE578}, {0xAB, 0xAE, 0xE584}, {0xB4, 0xB7, 0xE58D},
    {0xBA, 0xBE, 0xE593}, {0xCC, 0xCC, 0xE5A5}};

constexpr OpenSymbolRange kWebdingsInOpenSymbol[] = {{0x30, 0x3D, 0xE30F},
                                                     {0x61, 0x61, 0xE330},
                                                     {0x67, 0x67, 0xE346},
                                                     {0x6E, 0x6E, 0xE34D},
                                                     {0xAF, 0xAF, 0xE38D}};

constexpr SymbolFont kFonts[] = {
    {u"Symbol", "SymbolMT", kSymbol, {}, 2059, 450, true},
    {u"Wingdings", "Wingdings-Regular", kWingdings, kWingdingsInOpenSymbol, 1841, 432, false},
    {u"Wingdings 2", "Wingdings2", kWingdings2, kWingdings2InOpenSymbol, 1841, 432, false},
    {u"Wingdings 3", "Wingdings3", kWingdings3, {}, 1841, 432, false},
    {u"Webdings", "Webdings", kWebdings, kWebdingsInOpenSymbol, 1638, 410, false},
    {u"ZapfDingbats", "ZapfDingbats", kDingbats, {}, 1841, 432, false},
};

struct OtherName {
  std::u16string_view name;
  std::u16string_view font;
};
constexpr OtherName kOtherNames[] = {
    {u"SymbolMT", u"Symbol"},   {u"Wingdings2", u"Wingdings 2"},     {u"Wingdings3", u"Wingdings 3"},
    {u"ZaDb", u"ZapfDingbats"}, {u"Zapf Dingbats", u"ZapfDingbats"}, {u"ITC Zapf Dingbats", u"ZapfDingbats"},
};

}  // namespace

const SymbolFont* FindSymbolFont(std::u16string_view name) {
  for (const OtherName& other : kOtherNames)
    if (SameText(name, other.name)) name = other.font;
  for (const SymbolFont& font : kFonts)
    if (SameText(name, font.name)) return &font;
  return nullptr;
}

}  // namespace vexa
