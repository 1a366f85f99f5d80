/* Signed documents. The host owns the key and makes the signature; Vexa puts it into the file.
 *
 *     vexa_SetSigner(Sign, &key);
 *     ...
 *     VEXA_SetSProp(pdf, VEXA_S_SIGNATURE_REASON, u"Approved");
 *     VEXA_ExecCommand(pdf, VEXA_CMD_SIGNATURE, 0, &field, 0);
 *     VEXA_ExecCommand(pdf, VEXA_CMD_SIGNATURE_FIELD, 0, &field, 0);
 *
 * The field is a TVEXA_Annotation with the type "/Subtype/Widget/FT/Sig/F 4" and the parameter "T=" and its name. The
 * signature is made in VEXA_EndDoc. When that fails, the host is told an error and the field stays unsigned.
 */
#ifndef VEXA_SIGNING_H
#define VEXA_SIGNING_H

#include "vexa/vexa.h"

#ifdef __cplusplus
extern "C" {
#endif

/* Writes the detached PKCS#7 signature of the data, in DER, and answers its length; 0 when it cannot sign, or when the
 * room is too small. */
typedef int32_t (*VEXA_SignCallback)(void *context, const void *data, int64_t length, void *signature, int32_t room);

/* Holds for all environments and is called by the thread that ends a document. Null takes it away. */
VEXA_API void vexa_SetSigner(VEXA_SignCallback sign, void *context);

#ifdef __cplusplus
}
#endif

#endif
