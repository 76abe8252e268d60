declare module 'heic-decode' {
  /** Upright pixels, four bytes each. */
  export default function decode(file: {
    buffer: Uint8Array;
  }): Promise<{ width: number; height: number; data: Uint8ClampedArray }>;
}
