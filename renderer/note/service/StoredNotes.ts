import { unsentNotesKey, unsentPictureKey, unsentPictureLimitKey } from '../../../common/unsentNotes';
import type { UserScopedStorage } from '../../foundation/account/UserScopedStorage';
import { createLogger } from '../../foundation/log';
import type { NoteRecord } from './NoteRecords';

const log = createLogger('NoteService');

/** With numbers in the places of long pictures. */
type StoredText = string | (string | number)[];
type StoredNote = Omit<NoteRecord, 'content' | 'latest'> & { content?: StoredText; latest?: StoredText };

const picture = /(data:image\/[\w+.-]+;base64,[\w+/=]+)/;
const isLongPicture = (part: string) => part.length > 1000 && part.startsWith('data:image/');

/** In milliseconds: whoever writes on after a save needs the same pictures again. */
const patience = 60_000;

/**
 * Unsent notes on the disk. A text is stored again and again while somebody writes, and the megabytes of pictures in it
 * only once: each comes before the first text that needs it, and goes a while after the last one.
 */
export class StoredNotes {
  private readonly uid: string;
  /** By their addresses, which hold the whole picture. */
  private readonly numbers = new Map<string, number>();
  private numberLimit = 0;
  private needed = new Set<number>();
  private dropTimer?: ReturnType<typeof setTimeout>;

  constructor(private readonly storage: UserScopedStorage) {
    this.uid = storage.getUid();
  }

  read(): NoteRecord[] {
    this.numberLimit = Number(this.get(unsentPictureLimitKey) ?? 0);
    for (let number = 0; number < this.numberLimit; number++) {
      const address = this.get(unsentPictureKey(number));
      if (address !== undefined) this.numbers.set(address, number);
    }
    try {
      const notes: StoredNote[] = JSON.parse(this.get(unsentNotesKey) ?? '[]');
      return notes.map(note => this.withPictures(note));
    } catch {
      log.error('[NoteService] 未保存的笔记无法读取');
      return [];
    } finally {
      this.dropPictures();
    }
  }

  write(notes: NoteRecord[]): void {
    this.needed = new Set();
    const stored = notes.map(
      ({ told, ...note }): StoredNote => ({
        ...note,
        content: this.withoutPictures(note.content),
        latest: this.withoutPictures(note.latest),
      }),
    );
    this.set(unsentNotesKey, stored.length ? JSON.stringify(stored) : undefined);
    clearTimeout(this.dropTimer);
    this.dropTimer = setTimeout(() => this.dropPictures(), patience);
  }

  /** They would be there after a quit. The disk may be full. */
  get areKept(): boolean {
    return this.storage.isKept(unsentNotesKey, this.uid);
  }

  /** All that no unsent text needs. */
  dropPictures(): void {
    clearTimeout(this.dropTimer);
    for (const [address, number] of this.numbers) {
      if (this.needed.has(number)) continue;
      this.set(unsentPictureKey(number), undefined);
      this.numbers.delete(address);
    }
    if (this.numbers.size || !this.numberLimit) return;
    this.numberLimit = 0;
    this.set(unsentPictureLimitKey, undefined);
  }

  private withoutPictures(text: string | undefined): StoredText | undefined {
    const parts = text?.split(picture) ?? [];
    return parts.length > 1 ? parts.map(part => (isLongPicture(part) ? this.numberOf(part) : part)) : text;
  }

  private numberOf(address: string): number {
    let number = this.numbers.get(address);
    if (number === undefined) {
      number = this.numberLimit++;
      this.numbers.set(address, number);
      this.set(unsentPictureLimitKey, String(this.numberLimit));
      this.set(unsentPictureKey(number), address);
    }
    this.needed.add(number);
    return number;
  }

  private withPictures({ content, latest, ...note }: StoredNote): NoteRecord {
    const addresses = new Map(Array.from(this.numbers, ([address, number]) => [number, address]));
    const textOf = (text: StoredText | undefined) =>
      Array.isArray(text)
        ? text.map(part => (typeof part === 'number' ? addresses.get(part) : part)).join('')
        : text;
    const pictures = [content, latest].flat().filter(part => typeof part === 'number');
    for (const number of pictures) this.needed.add(number);
    const isWhole = pictures.every(number => addresses.has(number));
    return {
      ...note,
      content: textOf(content),
      latest: textOf(latest),
      // The disk was full, or is damaged. What the service has may be whole, so it must not seem to be known here.
      ...(!isWhole && { base: undefined, sent: [] }),
    };
  }

  private get(key: string): string | undefined {
    return this.storage.getString(key, this.uid);
  }

  private set(key: string, text: string | undefined): void {
    if (text === undefined) this.storage.removeKey(key, this.uid);
    else this.storage.setString(key, text, this.uid);
  }
}
