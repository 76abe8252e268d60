import type { AccountTier } from '../../../common/netDiag';
import { applyUpload, type CloudDir, type UploadGrant, type Webapp } from '../cloud';
import { type UploadEngineAdapter, UploadFailure } from '../engine';

const grantExpired = 108388;

export interface SendNeeds {
  webapp: Webapp;
  engine: UploadEngineAdapter;
  tier: AccountTier;
}

export interface SentFile {
  path: string;
  name: string;
  dir: CloudDir;
}

interface SendWatcher {
  /** The service has answered: it has the content already, or permits the upload. */
  onApplied?(answer: UploadGrant | 'instant', times: { shaMs: number; applyMs: number }): void;
  onProgress?(bytes: number, flowState: number): void;
}

/** Brings a local file into the cloud as the user's own files go: hashes, application, content. */
export async function sendFile(
  { webapp, engine, tier }: SendNeeds,
  { path, name, dir }: SentFile,
  signal: AbortSignal,
  { onApplied, onProgress }: SendWatcher = {},
): Promise<void> {
  const start = performance.now();
  const sha = await engine.calcSha(path, signal);
  const shaMs = Math.round(performance.now() - start);
  for (let isSecond = false; ; isSecond = true) {
    const asked = performance.now();
    const answer = await applyUpload(webapp, tier, { dir, name, sha });
    signal.throwIfAborted();
    onApplied?.(answer, { shaMs, applyMs: Math.round(performance.now() - asked) });
    if (answer === 'instant') return;
    try {
      return await engine.upload(
        { filePath: path, fileSize: sha.fileSize, info: answer.info },
        signal,
        onProgress,
      );
    } catch (error) {
      if (isSecond || !(error instanceof UploadFailure) || error.ret !== grantExpired) throw error;
    }
  }
}
