import type { DirEntry, FileEntry } from '../../common/wire/harbelOrdiskClient';
import type { Cloud } from '../Cloud';
import { docAddress } from '../contents/onlineDocuments';
import { thumbAddress } from '../contents/thumbs';
import type { DriveNode } from '../store/NodeTable';

export interface EntryOptions {
  /** The account that gets the addresses of pictures. */
  thumbsFor?: number;
  /** For entries of the safe box. */
  unlock?: string;
  details?: boolean;
  /** For somebody else than the owner, who isn't told where others send files. */
  guest?: boolean;
}

export function dirEntry(
  node: DriveNode,
  grandParent: string,
  { details, guest }: EntryOptions = {},
): DirEntry {
  return {
    dir_key: node.key,
    pdir_key: node.parent,
    ppdir_key: grandParent,
    dir_name: node.name,
    dir_mtime: node.modified,
    ...(node.inbox && !guest && { ext_info: { inbox_key: node.inbox } }),
    ...(details && { dir_detail_info: { total_file_size: node.size, total_dir_cnt: node.sub_dir_count } }),
  };
}

export function fileEntry(
  node: DriveNode,
  grandParent: string,
  cloud: Cloud,
  { thumbsFor, unlock }: EntryOptions = {},
): FileEntry {
  const thumb = thumbsFor && thumbAddress(thumbsFor, node, cloud, unlock);
  return {
    file_id: node.key,
    pdir_key: node.parent,
    ppdir_key: grandParent,
    filename: node.name,
    file_size: node.size,
    file_mtime: node.modified,
    file_ctime: node.created,
    file_sha: node.sha ?? '',
    file_version: node.version,
    ...(thumb && { thumb_url: thumb }),
    ...(node.doc_type && {
      ext_info: { valdren_docs_info: { raw_doc_url: docAddress(node, cloud) } },
    }),
  };
}

/** The folder above the one that the node lies in. */
export const grandParentOf = (node: DriveNode, { store }: Cloud) =>
  store.nodes.get(node.parent)?.parent ?? '';
