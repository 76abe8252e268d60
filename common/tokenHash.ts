/** The anti-forgery number that the web API expects beside a token: DJB2, of which the low 31 bits count. */
export function tokenHash(token: string): number {
  let hash = 5381;
  for (let at = 0; at < token.length; at++) hash = (Math.imul(hash, 33) + token.charCodeAt(at)) | 0;
  return hash & 0x7fffffff;
}
