import path from 'node:path';
import type { DownloadTaskParams, TargetCapture } from '../types';
import type { Backlog } from './Backlog';
import { CheckpointOutput } from './CheckpointOutput';
import { MemoryOutput } from './MemoryOutput';
import type { Output } from './Output';
import type { PartFiles } from './PartFiles';
import { PartOutput } from './PartOutput';
import type { Placer } from './Placer';

/** What all outputs share. */
export interface Disk {
  backlog: Backlog;
  parts: PartFiles;
  placer: Placer;
}

const largestInMemory = 2 ** 20;

export async function openOutput(
  disk: Disk,
  { fileSize, blockSize, filePath, fileName }: DownloadTaskParams,
  original: TargetCapture | undefined,
  onError: (error: unknown) => void,
): Promise<Output> {
  const needs = {
    ...disk,
    size: fileSize,
    blockSize,
    folder: filePath,
    target: path.join(filePath, fileName),
    original,
    onError,
  };
  if (fileSize > blockSize) return CheckpointOutput.open(needs);
  return fileSize && fileSize <= largestInMemory ? new MemoryOutput(needs) : PartOutput.open(needs);
}
