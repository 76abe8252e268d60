import { connect } from 'node:tls';
import { giveUpAfter } from '../../../common/limit';
import { oneRoute } from './probes';

export interface Handshake {
  ms: number;
  protocol: string;
  cipher: string;
  subject: string;
  issuer: string;
  validTo?: string;
  /** Why the certificate isn't accepted. */
  refusal?: string;
}

/** Accepts old protocols and any certificate: the check names them. */
export function shakeHands(
  { host, port, name = host }: { host: string; port: number; name?: string },
  limitMs: number,
): Promise<Handshake> {
  return new Promise((resolve, reject) => {
    const began = performance.now();
    const options = { ...oneRoute, minVersion: 'TLSv1', ciphers: 'DEFAULT@SECLEVEL=0' } as const;
    const socket = connect({ host, port, servername: name, rejectUnauthorized: false, ...options });
    const stopLimit = giveUpAfter(limitMs, () => socket.destroy(new LateError()));
    socket.once('close', stopLimit);
    socket.once('error', reject);
    socket.once('secureConnect', () => {
      const { subject, issuer, valid_to: validTo } = socket.getPeerCertificate();
      resolve({
        ms: Math.round(performance.now() - began),
        protocol: socket.getProtocol() ?? '-',
        cipher: socket.getCipher()?.name ?? '-',
        subject: String(subject?.CN ?? '-'),
        issuer: `${issuer?.O ?? ''} ${issuer?.CN ?? ''}`.trim(),
        validTo,
        refusal: socket.authorized ? undefined : String(socket.authorizationError ?? '未知原因'),
      });
      socket.destroy();
    });
  });
}

export class LateError extends Error {}
