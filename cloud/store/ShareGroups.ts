import type { Clock } from '../Clock';
import { Refusal } from '../refusal';
import type { Drive } from './Drive';
import type { GroupTable, ShareGroup } from './GroupTable';
import type { DriveNode, NodeTable } from './NodeTable';
import { checkName } from './nodeName';
import type { Rights } from './Rights';
import type { Share, ShareTable } from './ShareTable';
import { newKey } from './secrets';

/** What people do with share groups. Each call happens whole or not at all. */
export class ShareGroups {
  constructor(
    private readonly needs: {
      drive: Drive;
      nodes: NodeTable;
      groups: GroupTable;
      shares: ShareTable;
      rights: Rights;
      clock: Clock;
      whole<T>(work: () => T): T;
    },
  ) {}

  /** Answers the key of its folder. */
  create(uid: number, name: string): string {
    const { nodes, groups, clock, whole } = this.needs;
    checkName(name);
    const key = newKey();
    const now = clock.now();
    return whole(() => {
      // Below no other folder, where nothing of it would be the drive's.
      const folder = { uid, parent: '', name: key, is_dir: 1, created: now, modified: now } as const;
      nodes.add({ ...folder, share_group: key, added_by: uid }, 0, key);
      groups.add(key, uid, name);
      groups.addMember(key, uid, now);
      return key;
    });
  }

  /** A group's own folder, for its members. */
  folder(uid: number, key: string): DriveNode {
    const folder = this.needs.rights.folder('tidy', uid, key);
    if (folder.share_group !== key) throw new Refusal(1019);
    return folder;
  }

  /** The group that an invitation leads to. */
  invitedTo(invitation: Share): ShareGroup | undefined {
    const { groups, shares } = this.needs;
    return groups.get(shares.nodes(invitation)[0]?.key ?? '');
  }

  join(uid: number, invitation: Share): void {
    const { groups, clock } = this.needs;
    const group = this.invitedTo(invitation);
    if (!group) throw new Refusal(1020);
    groups.addMember(group.key, uid, clock.now());
  }

  /**
   * What a member has added stays when they leave, but their invitations end. When the owner goes, the group goes for
   * good with all that is in it.
   */
  leave(uid: number, key: string): void {
    const { nodes, groups, shares, whole } = this.needs;
    const folder = this.folder(uid, key);
    whole(() => {
      groups.dropMember(key, uid);
      shares.endInvitations(uid, key);
      if (folder.uid !== uid) return;
      nodes.drop(key);
      groups.drop(key);
    });
  }

  rename(uid: number, key: string, name: string): void {
    this.needs.drive.rename(uid, key, name, 'tidy');
  }

  /** For good. */
  remove(uid: number, keys: string[]): void {
    this.needs.drive.erase(uid, keys, 'tidy');
  }

  /** From the account's own drive. */
  copyIn(uid: number, keys: string[], target: string): void {
    const folder = this.needs.rights.folder('tidy', uid, target);
    this.copy('change', uid, keys, folder);
  }

  /** Into the account's own drive. */
  copyOut(uid: number, keys: string[], target: string): void {
    const folder = this.needs.rights.folder('change', uid, target);
    this.copy('tidy', uid, keys, folder);
  }

  /** Nothing makes way for the copies. */
  private copy(right: 'change' | 'tidy', uid: number, keys: string[], folder: DriveNode): void {
    const { drive, clock, whole } = this.needs;
    whole(() => {
      for (const key of keys) {
        const node = drive.item(uid, key, right);
        const { name, sha, size, doc_type } = node;
        if (sha && !doc_type) {
          drive.place(uid, { parent: folder.key, name, sha, size, replaces: 0, created: clock.now() });
        } else {
          drive.copyInto(folder, node, uid, drive.freeName(folder.key, name, Boolean(node.is_dir)));
        }
      }
    });
  }
}
