import type { ShareWireEntry } from '../../common/wire/harbelShare';
import type { DriveNode } from '../store/NodeTable';

/** Without online documents: they are no files that somebody could get. */
export const shareEntries = (nodes: readonly DriveNode[]) => ({
  dir_list: nodes
    .filter(node => node.is_dir)
    .map(({ key, parent, name }): ShareWireEntry => ({ dir_key: key, pdir_key: parent, dir_name: name })),
  file_list: nodes
    .filter(node => !node.is_dir && !node.doc_type)
    .map(
      ({ key, parent, name, size }): ShareWireEntry => ({
        file_id: key,
        pdir_key: parent,
        filename: name,
        file_size: size,
      }),
    ),
});
