const SECRET_NAME =
  '(?:(?:api|access|aes|encrypt|private|secret)[-_]?key|secret|token|password|authorization|cookie)'
const SECRET_FIELD = new RegExp(`${SECRET_NAME}$`, 'i')

/** Whether a field or variable of this name holds a secret (`appSecret`, `x-api-key`, `BOT_TOKEN`). */
export function isSecretName(name: string): boolean {
  return SECRET_FIELD.test(name)
}

const SECRET_FORMS: [RegExp, string][] = [
  [new RegExp(`(${SECRET_NAME}\\\\*["']\\s*:\\s*\\\\*["'])(?:[^"'\\\\]|\\\\[^"'\\\\])+`, 'gi'), '$1***'],
  [new RegExp(`(${SECRET_NAME}=)[^&\\s"';,]+`, 'gi'), '$1***'],
  [/([?&](?:key|sign|signature)=)[^&\s"']+/gi, '$1***'],
  [/(\bBearer |authorization: *Basic )[\w.~+/=-]{16,}/gi, '$1***'],
  [/:\/\/[^\s/@"']+@/g, '://***@'],
  [/\bsk-[\w-]{12,}/g, 'sk-***'],
]

/** Masks keys, tokens and passwords wherever the form of a text shows that it holds one. */
export function redactSecrets(text: string): string {
  return SECRET_FORMS.reduce((result, [form, mask]) => result.replace(form, mask), text)
}

/** Masks a secret that is known, whatever stands around it: services like to quote the key that they were sent. */
export function maskSecret(text: string, secret: string): string {
  // A shorter one is a placeholder, and would occur in any text.
  return secret.length < 8 ? text : text.replaceAll(secret, '***')
}
