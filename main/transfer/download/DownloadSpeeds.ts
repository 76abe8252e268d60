/**
 * Measures how fast bytes arrive for each file, with files grouped by the path part of their
 * address. `register` ties a file to a path, `feed` gathers its bytes into samples of at least 200
 * ms, and `throughputOf` averages the latest ten. Bytes count only while the file is alone on its
 * path, so `register` has to come before `feed`.
 */
const silenceMs = 4000;
const sampleMs = 200;
const mostSamples = 10;

interface SpeedSampler {
  /** Since `since`. */
  bytes: number;
  since: number;
  lastByteAt: number;
  samples: { bytes: number; ms: number }[];
}

/** How fast each file comes in, and which files come from one address: their bytes can't be told apart. */
export class DownloadSpeeds {
  private readonly samplers = new Map<string, SpeedSampler>();
  private readonly filesOfPath = new Map<string, Set<string>>();
  private readonly pathOfFile = new Map<string, string>();

  /** The files that use the path of this address, the latest one last. */
  filesAt(url: string): string[] {
    return [...(this.filesOfPath.get(pathOf(url) ?? '') ?? [])];
  }

  register(fileId: string, url: string): void {
    const path = pathOf(url);
    if (path === undefined) return;
    // This also takes the file out of the set when it registers the same path again, so that `add`
    // puts it last.
    this.forgetPath(fileId);
    const files = this.filesOfPath.get(path) ?? new Set();
    for (const other of files) this.samplers.delete(other);
    this.filesOfPath.set(path, files.add(fileId));
    this.pathOfFile.set(fileId, path);
  }

  feed(fileId: string, bytes: number): void {
    if (this.filesOfPath.get(this.pathOfFile.get(fileId) ?? '')?.size !== 1) return;
    const now = performance.now();
    let sampler = this.samplers.get(fileId);
    // After more than 4 s of silence the samples start afresh, so that the pause doesn't drag the
    // average down.
    if (!sampler || now - sampler.lastByteAt > silenceMs) {
      sampler = { bytes: 0, since: now, lastByteAt: now, samples: [] };
      this.samplers.set(fileId, sampler);
    }
    sampler.bytes += bytes;
    sampler.lastByteAt = now;
    const ms = now - sampler.since;
    // The first chunk ends here with 0 ms; its bytes wait for the first sample.
    if (ms < sampleMs) return;
    sampler.samples.push({ bytes: sampler.bytes, ms });
    if (sampler.samples.length > mostSamples) sampler.samples.shift();
    sampler.bytes = 0;
    sampler.since = now;
  }

  /** In bytes per second; nothing while it isn't known. */
  throughputOf(fileId: string): number | undefined {
    const sampler = this.samplers.get(fileId);
    if (!sampler) return undefined;
    if (performance.now() - sampler.lastByteAt > silenceMs) return 0;
    const total = { bytes: 0, ms: 0 };
    for (const { bytes, ms } of sampler.samples) {
      total.bytes += bytes;
      total.ms += ms;
    }
    // 50,000 bytes in 200 ms and 100,000 in 300 ms make 150,000 / 500 * 1000 = 300,000. Without
    // samples `ms` is 0.
    return total.ms ? (total.bytes / total.ms) * 1000 : undefined;
  }

  clear(fileId: string): void {
    this.samplers.delete(fileId);
    this.forgetPath(fileId);
  }

  private forgetPath(fileId: string): void {
    const path = this.pathOfFile.get(fileId);
    if (path === undefined) return;
    this.pathOfFile.delete(fileId);
    const files = this.filesOfPath.get(path);
    files?.delete(fileId);
    if (!files?.size) this.filesOfPath.delete(path);
  }
}

/**
 * Host and query don't count: two addresses that differ only there share a path.
 */
const pathOf = (url: string): string | undefined => (URL.canParse(url) ? new URL(url).pathname : undefined);
