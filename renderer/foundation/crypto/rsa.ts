import { bytesToHex, concatBytes } from '@noble/hashes/utils.js';

// The browser's own RSA doesn't offer this older padding, and the service reads no other.

export interface RsaPublicKey {
  n: bigint;
  e: bigint;
  /** The length of `n` in bytes. */
  k: number;
}

const toInteger = (bytes: Uint8Array) => BigInt(`0x${bytesToHex(bytes)}`);

/** Reads the values of a DER text one after the other. */
class DerReader {
  private position = 0;
  constructor(private readonly bytes: Uint8Array) {}

  /** Steps into the next value and answers where it ends. */
  enter(tag: number): number {
    const found = this.next();
    if (found !== tag) {
      const tags = `expected tag 0x${tag.toString(16)}, got 0x${found.toString(16)}`;
      throw new Error(`DER parse: ${tags} at pos ${this.position - 1}`);
    }
    let length = this.next();
    if (length >= 0x80) {
      const digits = length - 0x80;
      length = 0;
      for (let i = 0; i < digits; i++) length = length * 256 + this.next();
    }
    const end = this.position + length;
    if (end > this.bytes.length) throw new Error('DER parse: the text is cut off');
    return end;
  }

  take(tag: number): Uint8Array {
    const end = this.enter(tag);
    const content = this.bytes.subarray(this.position, end);
    this.position = end;
    return content;
  }

  next(): number {
    const byte = this.bytes[this.position++];
    if (byte === undefined) throw new Error('DER parse: the text is cut off');
    return byte;
  }
}

const sequence = 0x30;
const bitString = 0x03;
const integer = 0x02;

function parseRsaPublicKey(pem: string): RsaPublicKey {
  const body = pem.replace(/-----(BEGIN|END) (RSA )?PUBLIC KEY-----|\s/g, '');
  const reader = new DerReader(Uint8Array.from(atob(body), char => char.charCodeAt(0)));
  reader.enter(sequence);
  reader.take(sequence); // names the algorithm
  reader.enter(bitString);
  reader.next(); // counts unused bits
  reader.enter(sequence);
  const [modulus, exponent] = [reader.take(integer), reader.take(integer)].map(bytes =>
    bytes[0] === 0 ? bytes.subarray(1) : bytes,
  ) as [Uint8Array, Uint8Array];
  return { n: toInteger(modulus), e: toInteger(exponent), k: modulus.length };
}

/** Like UTF-8, but each half of a surrogate pair becomes three bytes of its own: the service reads them so. */
function encodeUnits(text: string): Uint8Array {
  const bytes: number[] = [];
  for (let i = 0; i < text.length; i++) {
    const unit = text.charCodeAt(i);
    if (unit < 0x80) bytes.push(unit);
    else if (unit < 0x800) bytes.push(0xc0 | (unit >> 6), 0x80 | (unit & 0x3f));
    else bytes.push(0xe0 | (unit >> 12), 0x80 | ((unit >> 6) & 0x3f), 0x80 | (unit & 0x3f));
  }
  return Uint8Array.from(bytes);
}

function randomNonZeroBytes(length: number): Uint8Array {
  const bytes = crypto.getRandomValues(new Uint8Array(length));
  for (let i = 0; i < length; i++) {
    while (bytes[i] === 0) crypto.getRandomValues(bytes.subarray(i, i + 1));
  }
  return bytes;
}

/** 0, 2, at least eight random bytes, 0, the message: `k` bytes, read as one number. */
function pkcs1Type2Pad(message: string, k: number): bigint {
  const content = encodeUnits(message);
  const fill = k - 3 - content.length;
  if (fill < 8) throw new Error('RSA: the message is too long for the key');
  return toInteger(concatBytes(Uint8Array.of(0, 2), randomNonZeroBytes(fill), Uint8Array.of(0), content));
}

function powerModulo(base: bigint, exponent: bigint, modulus: bigint): bigint {
  let result = 1n;
  for (let square = base, rest = exponent; rest > 0n; rest >>= 1n) {
    if (rest & 1n) result = (result * square) % modulus;
    square = (square * square) % modulus;
  }
  return result;
}

export async function rsaEncryptHex(pem: string, message: string): Promise<string> {
  const { n, e, k } = parseRsaPublicKey(pem);
  return powerModulo(pkcs1Type2Pad(message, k), e, n)
    .toString(16)
    .padStart(2 * k, '0');
}
