import { expect, test } from 'vitest';
import { UserScopedStorage } from '../../foundation/account/UserScopedStorage';
import type { NoteRecord } from './NoteRecords';
import { StoredNotes } from './StoredNotes';

const picture = (letter: string) => `<img src="data:image/png;base64,${letter.repeat(2000)}">`;
const texts = [
  `one ${picture('a')}${picture('b')}`,
  `two ${picture('b')} and ${picture('c')}${picture('d')}`,
  `three ${picture('d')}`,
];

test('a text is whole wherever between two writes the client is killed, and no picture is written twice or left', () => {
  for (let writes = 0, isOver = false; !isOver; writes++) {
    const disk = new Map<string, string>();
    let writesLeft = writes;
    let letters = 0;
    const open = () => {
      const storage = new UserScopedStorage({
        getString: key => disk.get(key),
        setString(key, value) {
          if (writesLeft-- <= 0) return;
          disk.set(key, value);
          letters += value.length;
        },
        removeKey: key => void (writesLeft-- > 0 && disk.delete(key)),
      });
      return new StoredNotes(storage);
    };
    const notes = open();
    for (const content of texts) notes.write([{ content, sent: ['x'] } as unknown as NoteRecord]);
    notes.dropPictures();
    isOver = writesLeft >= 0;
    expect(letters).toBeLessThan(4 * 2100);

    writesLeft = Infinity;
    const again = open();
    const [found] = again.read();
    expect([undefined, ...texts]).toContain(found?.content);
    expect(found?.sent ?? ['x']).toEqual(['x']);
    expect([...disk.values()].filter(value => value.length > 2000)).toHaveLength(
      found?.content?.match(/<img/g)?.length ?? 0,
    );
    again.write([]);
    again.dropPictures();
    expect([...disk]).toEqual([]);
  }
});
