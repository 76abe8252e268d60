import { existsSync, readFileSync } from 'node:fs';
import { createSecureContext, rootCertificates, type SecureContext } from 'node:tls';

/** Each kind of system keeps them in its own place. */
const places = [
  '/etc/ssl/certs/ca-certificates.crt',
  '/etc/pki/tls/certs/ca-bundle.crt',
  '/etc/ssl/ca-bundle.pem',
  '/etc/ssl/cert.pem',
];

export const certificateFile = () => [process.env.SSL_CERT_FILE ?? '', ...places].find(existsSync);

/** Also those that were added to the system, such as the one of a company's proxy. */
export function trustedCertificates(): SecureContext {
  const file = certificateFile();
  return createSecureContext({ ca: [...rootCertificates, ...(file ? [readFileSync(file, 'utf8')] : [])] });
}
