import type { Cloud } from '../Cloud';
import { list, text } from '../fields';
import { Refusal } from '../refusal';

interface Batch {
  dir_list?: { dir_key?: string; recycle_dir_key?: string }[];
  file_list?: { file_id?: string; recycle_file_id?: string }[];
}

/** The keys that a request names, unless there are too many. */
export function batch(
  { dir_list, file_list }: Batch,
  { control }: Cloud,
): { dirs: string[]; files: string[] } {
  const dirs = list(dir_list).map(entry => text(entry.recycle_dir_key ?? entry.dir_key));
  const files = list(file_list).map(entry => text(entry.recycle_file_id ?? entry.file_id));
  if (dirs.length + files.length > control.limits.batch) throw new Refusal(1086);
  return { dirs, files };
}
