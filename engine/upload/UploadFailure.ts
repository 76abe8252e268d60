/** Why an upload ends, as the host is told. */
export class UploadFailure extends Error {
  constructor(
    readonly code: number,
    message: string,
    /** The code is the server's. The engine has some of the same for reasons of its own. */
    readonly isRefusal?: true,
  ) {
    super(message);
  }
}
