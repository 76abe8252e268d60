import { constants, generateKeyPair, type KeyObject, privateDecrypt, randomBytes } from 'node:crypto';
import { promisify } from 'node:util';
import { Refusal } from '../refusal';

const goodFor = 30 * 60;

interface Content {
  /** The SHA-1 of the password and the account. */
  password: string;
  uin: string;
  /** In seconds. */
  time: string;
}

/**
 * How the safe box's password travels: its digest, with the account and the time, encrypted for this run of the cloud.
 * The keys are never on a disk.
 */
export class SafeKeys {
  private pair?: Promise<{ publicKey: KeyObject; privateKey: KeyObject }>;

  async publicKey(): Promise<string> {
    const { publicKey } = await this.keys();
    return publicKey.export({ type: 'spki', format: 'pem' }).toString();
  }

  /** Answers the password's digest. How old it is goes by the machine's clock, as the client's does. */
  async open(safeKey: string, uid: number): Promise<string> {
    const { privateKey } = await this.keys();
    const content = read(decrypt(privateKey, safeKey));
    if (!content) throw new Refusal(25716);
    const { password, uin, time } = content;
    const isTimely = Math.abs(Date.now() / 1000 - Number(time)) < goodFor;
    if (uin !== String(uid) || !isTimely || !/^[0-9a-f]{40}$/.test(password)) throw new Refusal(25715);
    return password;
  }

  private keys() {
    return (this.pair ??= promisify(generateKeyPair)('rsa', { modulusLength: 2048 }));
  }
}

/** Node itself refuses to read this padding, since careless programs tell who asks whether it was right. */
function decrypt(key: KeyObject, text: string): Buffer {
  try {
    const block = privateDecrypt({ key, padding: constants.RSA_NO_PADDING }, Buffer.from(text, 'hex'));
    const end = block.indexOf(0, 2);
    if (block[0] === 0 && block[1] === 2 && end >= 10) return block.subarray(end + 1);
  } catch {
    // Not as long as the key, or too large a number for it.
  }
  // Nonsense, like that of an altered text whose padding happens to be right: nobody learns which of both it was.
  return randomBytes(100);
}

function read(text: Buffer): Content | undefined {
  try {
    const { password, uin, time } = JSON.parse(text.toString());
    return { password: String(password), uin: String(uin), time: String(time) };
  } catch {
    return undefined;
  }
}
