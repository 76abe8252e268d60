import { createCipheriv, createDecipheriv, randomBytes, scrypt, scryptSync } from 'node:crypto';

const saltLength = 16;
const vectorLength = 12;
const tagLength = 16;
const keyLength = 32;
const cost = { N: 16384, r: 8, p: 1 };

export interface CredentialBox {
  encrypt(record: unknown): Buffer;
  /** Undefined when the bytes are no such box. Fails when they were sealed elsewhere or have been changed. */
  decrypt(bytes: Buffer): unknown;
  /** The same, without holding up the event loop. */
  decryptAsync(bytes: Buffer): Promise<unknown>;
}

/** Seals records so that a copied file can't be opened on another machine. Layout: magic, salt, vector, tag, text. */
export function createCredentialBox(magic: string, secret: string, machineId: string): CredentialBox {
  const head = Buffer.from(magic, 'ascii');
  const offsets = { salt: head.length, vector: head.length + saltLength };
  const tagAt = offsets.vector + vectorLength;
  const textAt = tagAt + tagLength;
  const password = machineId + secret;

  const isBox = (bytes: Buffer) => bytes.length > textAt && bytes.subarray(0, head.length).equals(head);
  const saltOf = (bytes: Buffer) => bytes.subarray(offsets.salt, offsets.vector);
  const open = (bytes: Buffer, key: Buffer): unknown => {
    const decipher = createDecipheriv('aes-256-gcm', key, bytes.subarray(offsets.vector, tagAt));
    decipher.setAuthTag(bytes.subarray(tagAt, textAt));
    return JSON.parse(
      Buffer.concat([decipher.update(bytes.subarray(textAt)), decipher.final()]).toString('utf8'),
    );
  };

  return {
    encrypt(record) {
      const salt = randomBytes(saltLength);
      const vector = randomBytes(vectorLength);
      const cipher = createCipheriv('aes-256-gcm', scryptSync(password, salt, keyLength, cost), vector);
      const text = Buffer.concat([cipher.update(JSON.stringify(record), 'utf8'), cipher.final()]);
      return Buffer.concat([head, salt, vector, cipher.getAuthTag(), text]);
    },
    decrypt(bytes) {
      return isBox(bytes) ? open(bytes, scryptSync(password, saltOf(bytes), keyLength, cost)) : undefined;
    },
    async decryptAsync(bytes) {
      if (!isBox(bytes)) return undefined;
      const key = await new Promise<Buffer>((resolve, reject) =>
        scrypt(password, saltOf(bytes), keyLength, cost, (error, derived) =>
          error ? reject(error) : resolve(derived),
        ),
      );
      return open(bytes, key);
    },
  };
}
