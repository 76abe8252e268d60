import type { Loose } from '../../../common/wire/command';
import { type DirListAnswer, harbelOrdiskClient as drive } from '../../../common/wire/harbelOrdiskClient';
import type { CloudDir, Webapp } from '../cloud';

const bigSize = 16 * 2 ** 20;
const smallSize = 2 * 2 ** 20;
const searchedFolders = 6;

export interface CloudFile {
  fileId: string;
  pdirKey: string;
  name: string;
  size: number;
}

interface Candidates {
  /** The largest first. */
  candidates: CloudFile[];
  /** None of them is large enough for a fast line. */
  small: boolean;
}

export function pickDownloadCandidates(files: readonly CloudFile[]): Candidates {
  const usable = files.filter(({ fileId, pdirKey }) => fileId && pdirKey).sort((a, b) => b.size - a.size);
  const big = usable.filter(({ size }) => size >= bigSize);
  if (big.length) return { candidates: big, small: false };
  const candidates = usable.filter(({ size }) => size >= smallSize);
  return { candidates, small: candidates.length > 0 };
}

/** Files of the main folder, and of the first folders in it if there is no big one. */
export async function findDownloadCandidates(
  webapp: Webapp,
  mainDir: CloudDir,
  signal: AbortSignal,
): Promise<Candidates> {
  const list = (dir_key: string, dir_name: string) =>
    webapp(drive.DiskDirFileInfoList, {
      dir_key,
      dir_name,
      load_type: 1,
      start: 0,
      count: 200,
      get_abstract_url: false,
      get_dir_detail_info: false,
    });
  const top = await list(mainDir.dirKey, mainDir.name);
  const files = listingFiles(top, mainDir.dirKey);
  for (const { dir_key, dir_name = '' } of (top.DirItem_items ?? []).slice(0, searchedFolders)) {
    if (signal.aborted || files.some(({ size }) => size >= bigSize)) break;
    if (dir_key) files.push(...listingFiles(await list(dir_key, dir_name).catch(() => ({})), dir_key));
  }
  return pickDownloadCandidates(files);
}

/** Not every entry names the folder in which it lies. */
const listingFiles = ({ FileItem_items = [] }: Loose<DirListAnswer>, dirKey: string): CloudFile[] =>
  FileItem_items.map(({ file_id = '', pdir_key, filename = '', file_size = 0 }) => ({
    fileId: file_id,
    pdirKey: pdir_key || dirKey,
    name: filename,
    size: file_size,
  }));
