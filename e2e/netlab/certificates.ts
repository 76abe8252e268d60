import { execFileSync } from 'node:child_process';
import { mkdirSync } from 'node:fs';
import path from 'node:path';

/** What the test internet can show for its hosts. */
export const certificateNames = ['good', 'unknownIssuer', 'otherName', 'endsSoon'] as const;
export type CertificateName = (typeof certificateNames)[number];

const everyHost = 'DNS:harbel.test,DNS:*.harbel.test,DNS:outside.test,DNS:*.outside.test';

export const filesOf = (folder: string, name: string) => ({
  key: path.join(folder, `${name}.key`),
  cert: path.join(folder, `${name}.pem`),
});

/** An issuer, and certificates of it and of one that nobody knows. */
export function makeCertificates(folder: string): void {
  const make = (name: string, subject: string, days: number, more: string[]) => {
    const { key, cert } = filesOf(folder, name);
    const ec = ['-newkey', 'ec', '-pkeyopt', 'ec_paramgen_curve:P-256', '-nodes', '-keyout', key];
    const args = ['req', '-x509', ...ec, '-subj', subject, '-days', String(days), '-out', cert, ...more];
    execFileSync('openssl', args, { stdio: 'pipe' });
  };
  const signed = (issuer: string, names = everyHost) => {
    const { key, cert } = filesOf(folder, issuer);
    return [
      '-CA',
      cert,
      '-CAkey',
      key,
      '-addext',
      `subjectAltName=${names}`,
      '-addext',
      'basicConstraints=CA:FALSE',
    ];
  };
  make('ca', '/O=Test network/CN=Issuer', 365, []);
  make('otherCa', '/O=Nobody/CN=Issuer', 365, []);
  make('good', '/CN=harbel.test', 90, signed('ca'));
  make('unknownIssuer', '/CN=harbel.test', 90, signed('otherCa'));
  make('otherName', '/CN=another.test', 90, signed('ca', 'DNS:another.test'));
  make('endsSoon', '/CN=harbel.test', 10, signed('ca'));
}

/** Makes the browser of whoever has this home folder trust the issuer. The rest of the client hears of it by a variable. */
export function trustIssuer(folder: string, home: string): void {
  const database = path.join(home, '.pki/nssdb');
  mkdirSync(database, { recursive: true });
  const change = (...args: string[]) => execFileSync('certutil', [...args, '-d', `sql:${database}`]);
  change('-N', '--empty-password');
  change('-A', '-t', 'C,,', '-n', 'netlab', '-i', filesOf(folder, 'ca').cert);
}
