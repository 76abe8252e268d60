import { randomBytes } from 'node:crypto';
import { existsSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { writeFileWhole } from '../storage/writeFileWhole';
import { type CredentialBox, createCredentialBox } from './credentialBox';
import type { MachineIdentity } from './MachineIdentity';

const magic = 'HBCR';

/** Makes the box for this machine and this installation: the credential and the proxy password lie in it. */
export class MachineSeal {
  private secret?: string;
  private readonly file: string;

  /** Without a secret from outside, each installation makes one of its own, once. */
  constructor(private readonly needs: { machine: MachineIdentity; userData: string; secret: string }) {
    this.file = path.join(needs.userData, 'auth/secret');
  }

  get isUncertain(): boolean {
    return this.needs.machine.isUncertain;
  }

  box(): CredentialBox {
    return createCredentialBox(magic, this.applicationSecret(), this.needs.machine.getMachineIdSync());
  }

  async boxAsync(): Promise<CredentialBox> {
    return createCredentialBox(magic, this.applicationSecret(), await this.needs.machine.getMachineId());
  }

  private applicationSecret(): string {
    this.secret ??= this.needs.secret || this.readOrMakeSecret();
    return this.secret;
  }

  private readOrMakeSecret(): string {
    if (existsSync(this.file)) {
      const kept = readFileSync(this.file, 'utf8').trim();
      if (kept) return kept;
    }
    const made = randomBytes(20).toString('base64url');
    writeFileWhole(this.file, made);
    return made;
  }
}
