/** Names notes that the service doesn't know yet. */
export class LocalNoteIds {
  private next = 1000;

  make(): string {
    return `local-note-${String(this.next++).padStart(4, '0')}`;
  }
}
