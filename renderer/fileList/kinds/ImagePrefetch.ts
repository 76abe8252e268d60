const mostRemembered = 1000;
const mostWaiting = 1000;
const mostAtOnce = 2;

/** Loads pictures that will soon be shown, so that the browser has them by then. Each address is tried once. */
export class ImagePrefetch {
  private readonly remembered = new Set<string>();
  private queue: string[] = [];
  private running = 0;

  /** `load` ends when the picture is there or has failed. */
  constructor(private readonly load: (address: string) => Promise<void>) {}

  /** At once, for what comes next; also what waits in the queue. */
  prefetch(address: string | undefined): void {
    const isWaiting = address !== undefined && this.queue.includes(address);
    if (isWaiting) this.queue = this.queue.filter(each => each !== address);
    if (isWaiting || this.remember(address)) void this.load(address!);
  }

  /**
   * A few at a time and in order, for what may come. Of a long list the beginning will do. Answers what gives up those
   * that still wait.
   */
  enqueue(addresses: readonly (string | undefined)[]): () => void {
    const added = new Set<string>();
    for (const address of addresses) {
      if (this.queue.length >= mostWaiting) break;
      if (!this.remember(address)) continue;
      this.queue.push(address);
      added.add(address);
    }
    this.pump();
    return () => {
      for (const address of this.queue) if (added.has(address)) this.remembered.delete(address);
      this.queue = this.queue.filter(address => !added.has(address));
    };
  }

  /** False for an address that needs no more loading. */
  private remember(address: string | undefined): address is string {
    if (!address || this.remembered.has(address)) return false;
    this.remembered.add(address);
    const [oldest] = this.remembered;
    if (this.remembered.size > mostRemembered) this.remembered.delete(oldest!);
    return true;
  }

  private pump(): void {
    while (this.running < mostAtOnce) {
      const address = this.queue.shift();
      if (address === undefined) return;
      this.running += 1;
      void this.load(address).then(() => {
        this.running -= 1;
        this.pump();
      });
    }
  }
}

const loadImage = (address: string): Promise<void> =>
  new Promise(resolve => {
    const image = new Image();
    image.fetchPriority = 'low';
    image.decoding = 'async';
    image.onload = () => resolve();
    image.onerror = () => resolve();
    image.src = address;
  });

/** One for the page, as its cache is one. */
export const imagePrefetch = new ImagePrefetch(loadImage);
