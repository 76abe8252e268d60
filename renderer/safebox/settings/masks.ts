/** A phone number as its owner knows it again. What the service has masked already stays as it is. */
export const maskPhone = (phone: string): string =>
  phone.includes('*') || phone.length < 8 ? phone : `${phone.slice(0, 3)}****${phone.slice(-4)}`;

/** Likewise of a mail address. A short name would be all there. */
export function maskMail(mail: string): string {
  const at = mail.indexOf('@');
  return mail.includes('*') || at < 4 ? mail : `${mail.slice(0, 3)}***${mail.slice(at)}`;
}
