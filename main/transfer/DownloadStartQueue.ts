/** Starts waiting downloads one after the other. */
export class DownloadStartQueue {
  beginQuit(): void {}

  reset(): void {}
}
