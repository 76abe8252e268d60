/** Starts waiting downloads one after the other. None waits yet. */
export class DownloadStartQueue {
  beginQuit(): void {}

  reset(): void {}
}
