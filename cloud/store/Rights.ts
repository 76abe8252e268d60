import { Refusal, type RefusalCode } from '../refusal';
import type { GroupTable } from './GroupTable';
import type { DriveNode, NodeTable } from './NodeTable';
import type { ShareTable } from './ShareTable';

/**
 * What an account wants to do: `read` a file or a folder; `add` to a folder, or a new content to a file; `change` what
 * it has in its own drive in any other way; `tidy`, which means renaming and taking out, in a share group; `safe`, which
 * means all of this, in its safe box. Only who has seen that the box is open asks for that one.
 */
export type Right = 'read' | 'add' | 'change' | 'tidy' | 'safe';

/**
 * Who may do what with files and folders. The session's account and the store alone decide: owners and parents that a
 * request names are claims. Whoever has no right doesn't learn that the thing exists.
 */
export class Rights {
  constructor(
    private readonly nodes: NodeTable,
    private readonly groups: GroupTable,
    private readonly shares: ShareTable,
  ) {}

  /** The file or folder, unless it is deleted or the account has no such right to it. */
  find(right: Right, uid: number, key: string): DriveNode | undefined {
    const node = this.nodes.get(key);
    return node?.binned_with === null && this.has(right, uid, node) ? node : undefined;
  }

  folder(right: Right, uid: number, key: string, missing: RefusalCode = 1019): DriveNode {
    const node = this.find(right, uid, key);
    if (!node?.is_dir) throw new Refusal(missing);
    return node;
  }

  private has(right: Right, uid: number, node: DriveNode): boolean {
    if (node.in_safe_box || right === 'safe') {
      return Boolean(node.in_safe_box) && right === 'safe' && node.uid === uid;
    }
    // Links show nothing of a group: its members can't give away what isn't theirs.
    if (node.share_group) return right !== 'change' && this.groups.isMember(node.share_group, uid);
    if (node.uid === uid) return right !== 'tidy';
    return right === 'read' && this.shares.hasOpened(uid, node.key);
  }
}
