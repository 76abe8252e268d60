import { createHash } from 'node:crypto';
import { renameSync, writeFileSync } from 'node:fs';
import { replacedIsGone, replacedIsOther } from '../../common/wire/harbelOrdiskClient';
import type { Clock } from '../Clock';
import { Refusal } from '../refusal';
import type { ActivityTable } from './ActivityTable';
import type { BlobFolder } from './BlobFolder';
import type { BlockFolder, BlocksOf } from './BlockFolder';
import type { Drive } from './Drive';
import { flush } from './flush';
import type { Grant, GrantTable, UploadedFile } from './GrantTable';
import type { DriveNode, NodeTable } from './NodeTable';
import type { Rights } from './Rights';
import type { TurnTable } from './TurnTable';

const channelCount = 10;
/** It is held in memory. */
const largestWhole = 1024 * 1024;

/** How the file will look, and the key for its upload. */
export interface GrantedFile extends Pick<DriveNode, 'key' | 'name' | 'created' | 'modified' | 'version'> {
  check_key: string;
}

/** The way of a file from the question whether it is there to its place in the listing. */
export class Uploads {
  private readonly commits = new Map<string, Promise<string>>();

  constructor(
    private readonly needs: {
      clock: Clock;
      drive: Drive;
      nodes: NodeTable;
      blobs: BlobFolder;
      grants: GrantTable;
      turns: TurnTable;
      blocks: BlockFolder;
      activity: ActivityTable;
      rights: Rights;
      /** All that the work writes, or nothing. */
      whole<T>(work: () => T): T;
      /** The same, written with what others do at the same time. */
      together<T>(work: () => T): Promise<T>;
    },
  ) {}

  /** Lists the file at once when the account has its content; else permits to upload it. */
  async ask(uid: number, file: UploadedFile, source: string): Promise<DriveNode | GrantedFile> {
    const { nodes, blobs } = this.needs;
    const replaced = file.replaces ? nodes.childNamed(file.parent, file.name) : undefined;
    // Another file may have brought the new content a moment ago.
    if (replaced && replaced.sha !== file.sha && file.size && this.hasSeen(uid, file))
      await flush(blobs.pathOf(file.sha));
    // The turn counts even when the upload is refused.
    const answer = await this.needs.together(() => {
      try {
        return this.answer(uid, file, source);
      } catch (error) {
        if (error instanceof Refusal) return error;
        throw error;
      }
    });
    if (answer instanceof Refusal) throw answer;
    return answer;
  }

  private answer(uid: number, file: UploadedFile, source: string): DriveNode | GrantedFile {
    const { clock, blobs, grants, whole } = this.needs;
    const { spot, come } = this.spotFor(uid, file);
    if (come) return come;
    if (this.hasSeen(uid, file) || file.size === 0) {
      const sha = file.size ? file.sha : blobs.add('');
      return whole(() => this.place(uid, { ...file, sha, created: clock.now(), source }));
    }
    const grant = grants.give(uid, file, source, spot.there?.key);
    const { created = grant.created, version = 0 } = spot.there ?? {};
    const { check_key, file_id: key, created: modified } = grant;
    return { check_key, key, name: spot.name, created, modified, version: version + 1 };
  }

  /** The blocks that are there from before. */
  open(key: string, { size, sha, slice }: Omit<BlocksOf, 'uid'>): { channels: string[]; blocks: number[] } {
    const { grants, blocks } = this.needs;
    const grant = this.grant(key);
    if (size !== grant.size || sha !== grant.sha) throw new Refusal(-89004);
    grants.begin(key, slice);
    return { channels: channelsOf(grant), blocks: blocks.open({ ...grant, slice }) };
  }

  async add(key: string, channel: string, block: number, bytes: AsyncIterable<Buffer>): Promise<void> {
    const grant = this.grant(key);
    if (!channelsOf(grant).includes(channel)) throw new Refusal(10008);
    if (!(await this.needs.blocks.add(begun(grant), block, bytes))) throw new Refusal(-89004);
  }

  /** All of a small file. It needs no marks of what is there: only what is whole and right gets to the disk. */
  async addWhole(key: string, bytes: AsyncIterable<Buffer>): Promise<void> {
    const { grants, blocks, together } = this.needs;
    const grant = this.grant(key);
    const { size } = grant;
    if (size > largestWhole) throw new Refusal(199004);
    const [content] = await Promise.all([wholeOf(bytes, grant), together(() => grants.begin(key, size))]);
    const file = blocks.pathOf({ ...grant, slice: size });
    writeFileSync(`${file}.tmp`, content);
    renameSync(`${file}.tmp`, file);
  }

  /** Answers the file's key when it is in the listing. Another commit of the upload gets the same answer. */
  commit(key: string): Promise<string> {
    const running = this.commits.get(key) ?? this.finish(key).finally(() => this.commits.delete(key));
    this.commits.set(key, running);
    return running;
  }

  private async finish(key: string): Promise<string> {
    const { nodes, blobs, blocks, grants, together } = this.needs;
    const known = grants.find(key);
    if (known?.listed) return known.listed;
    const grant = this.grant(key, known);
    const { uid } = grant;
    const file = begun(grant);
    // When the drive is full, a large file needn't wait for the check.
    if (file.size > largestWhole) this.spotFor(uid, grant);
    // Another upload of the same content may take the blocks, but only once it has listed the file.
    const isThere = () => this.hasSeen(uid, grant);
    if (!isThere() && !(await blocks.isWhole(file)) && !isThere()) {
      blocks.drop(file);
      throw new Refusal(-89004);
    }
    // The content that it replaces goes soon, and a loss of power mustn't take both.
    if (nodes.get(grant.file_id)) await flush(isThere() ? blobs.pathOf(grant.sha) : blocks.pathOf(file));
    const listed = await together(() => {
      const isNew = !isThere();
      this.grant(key); // A newer upload may have taken its place meanwhile.
      const node = this.place(uid, grant);
      grants.end(key, node.key);
      if (isNew) blobs.keep(blocks.pathOf(file), grant.sha);
      return node.key;
    });
    blocks.drop(file);
    return listed;
  }

  private place(
    uid: number,
    asked: UploadedFile & { created: number; file_id?: string; source: string },
  ): DriveNode {
    const { drive, activity, grants, turns } = this.needs;
    const { file, spot, come } = this.spotFor(uid, asked);
    if (come) return come;
    if (file.replaces && file.file_id && this.hasChangedPlaces(file.file_id, file.sha, spot.there))
      throw new Refusal(108388);
    const node = drive.place(uid, file, spot);
    if (file.replaces) grants.dropOvertaken(file);
    const isNew = node.version !== spot.there?.version;
    if (isNew) activity.record(uid, spot.there ? 'edit' : 'upload', file.source, node);
    if (isNew || file !== asked) turns.noteMade(uid, file, node);
    else turns.noteShared(node.key);
    return node;
  }

  /**
   * Where the file goes now, or `come`, the file itself, when an earlier turn has brought it. Fails when it would replace
   * what its sender has never seen, or lie open though an earlier turn of it has been locked away.
   */
  private spotFor<File extends UploadedFile>(uid: number, asked: File) {
    const { drive, nodes, turns, rights } = this.needs;
    if (!turns.isLast(uid, asked)) throw new Refusal(108388);
    const made = turns.madeBy(uid, asked);
    if (made?.in_safe_box && !asked.in_safe_box) throw new Refusal(replacedIsGone);
    const isInPlace = made?.isAsMade && made.parent === asked.parent;
    const file: File = isInPlace
      ? { ...asked, name: made.name, replaces: 1, base: null, base_time: null }
      : asked;
    const spot = drive.spotFor(uid, file);
    // Whatever others have done with it since, its sender continues the version that was brought.
    if (!isInPlace && made?.broughtSha === asked.sha && rights.find('read', uid, made.key))
      return { file, spot, come: { ...made, version: made.broughtVersion } };
    const { replaces, base = null, base_version, base_time = null, sha } = file;
    const { there } = spot;
    if (!replaces || there?.sha === sha) return { file, spot };
    if (!there && base) throw new Refusal(replacedIsGone);
    const isOther = base !== null && (there?.key !== base || there.version !== base_version);
    const isLater = base_time !== null && there && nodes.arrivalOf(there.key) > base_time;
    if (there && (isOther || isLater)) throw new Refusal(replacedIsOther);
    return { file, spot };
  }

  /** Since the upload was permitted, the file to replace has moved, or another one has come to its place. */
  private hasChangedPlaces(replaced: string, sha: string, there?: DriveNode): boolean {
    if (there) return there.key !== replaced && there.sha !== sha;
    return this.needs.nodes.get(replaced) !== undefined;
  }

  /** A hash alone must not open another's file: the account has the content, or has sent it before. */
  private hasSeen(uid: number, file: UploadedFile): boolean {
    const { nodes, grants, blobs } = this.needs;
    const place = nodes.placeOfContent(uid, file);
    // A locked box mustn't tell what lies in it, not even to somebody who knows the hash.
    const isKnown = place ? place === 'drive' || file.in_safe_box === 1 : grants.hasSent(uid, file);
    return isKnown && blobs.has(file.sha, file.size);
  }

  /** As long as the account may add to the folder. */
  private grant(key: string, grant = this.needs.grants.find(key)): Grant {
    if (!grant) throw new Refusal(108388);
    this.needs.rights.folder(grant.in_safe_box ? 'safe' : 'add', grant.uid, grant.parent);
    return grant;
  }
}

async function wholeOf(bytes: AsyncIterable<Buffer>, { size, sha }: UploadedFile): Promise<Buffer> {
  const hash = createHash('sha1');
  const parts: Buffer[] = [];
  let missing = size;
  for await (const part of bytes) {
    missing -= part.length;
    if (missing < 0) throw new Refusal(-89004);
    hash.update(part);
    parts.push(part);
  }
  if (missing || hash.digest('hex') !== sha) throw new Refusal(-89004);
  return Buffer.concat(parts);
}

function begun(grant: Grant): BlocksOf {
  const { slice } = grant;
  if (!slice) throw new Refusal(10008);
  return { ...grant, slice };
}

const channelsOf = ({ file_id }: Grant) =>
  Array.from({ length: channelCount }, (_, at) => `${file_id.slice(0, 8)}-${at + 1}`);
