import type { NodeChange } from '../../../cloud/store/NodeHistory';

/** A text that a file of the cloud had for a while. */
export interface Content extends Pick<NodeChange, 'key' | 'version' | 'parent'> {
  text: string;
  from: number;
  /** Absent while it is there. */
  until?: number;
  /** What took its place; absent when the file was deleted for good. */
  next?: string;
  /** How the file was when it lost the text. */
  last: NodeChange;
}

/** What the service has done, from the first text to the last. */
export class Contents {
  readonly all: Content[] = [];

  constructor(readonly changes: NodeChange[]) {
    const present = new Map<string, Content>();
    for (const change of changes) {
      const { key, parent, sha, version, time, is_gone } = change;
      const before = present.get(key);
      const isSame = !is_gone && before?.version === version && before.text === sha;
      if (before && isSame) before.last = change;
      if (before && !isSame) {
        before.until = time;
        if (!is_gone) before.next = sha!;
        present.delete(key);
      }
      if (isSame || is_gone || !sha) continue;
      const content = { key, parent, version, text: sha, from: time, last: change };
      present.set(key, content);
      this.all.push(content);
    }
  }

  present = (text: string) => this.all.filter(content => content.text === text && !content.until);

  /** The one of these texts that came first, since that time. */
  firstOf = (texts: string[], since: number) =>
    this.all.find(({ text, from }) => texts.includes(text) && from >= since);

  /** Whether the file had this text in this place already at that time: in a folder of this name, if one is given. */
  wasThere({ key, version, last }: Content, at: number, folder?: string): boolean {
    if (folder && this.nodeAt(last.parent, at)?.name !== folder) return false;
    return this.changes.some(
      change =>
        change.key === key &&
        change.version === version &&
        change.time <= at &&
        change.parent === last.parent &&
        change.name === last.name,
    );
  }

  /** How the file, or the folder with which it was deleted, was at that time. */
  topAt = ({ last }: Content, at: number) => this.nodeAt(last.binned_with ?? last.key, at);

  nodeAt = (node: string, at: number): NodeChange | undefined =>
    this.changes.findLast(({ key, time }) => key === node && time <= at);
}
