/** The download engine as the rest of the host uses it. */
export interface DownloadService {
  /** Answers the path that the file got. */
  writeEmptyFile(file: string, overwrite: boolean, resumePath?: string): Promise<string>;
}
