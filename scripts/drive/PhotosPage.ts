import { setTimeout as wait } from 'node:timers/promises';
import { atEnd, FilesPage } from './FilesPage';
import { type Look, look, type Watched } from './frameWatch';

/** The first page stays behind the others, with a list of its own. */
const list = '.photo-view .list-body';

/** The client's photos page, used by pointer and keys. */
export class PhotosPage extends FilesPage {
  override readonly open = () => this.frame.getByRole('button', { name: '照片', exact: true }).click();

  async groupBy(unit: '年' | '月' | '日'): Promise<void> {
    await this.frame.getByRole('radio', { name: unit, exact: true }).click();
  }

  /** A double-click on the unit that is chosen. */
  async foldAll(): Promise<void> {
    await this.frame.getByRole('radio', { name: '年', exact: true }).dblclick();
  }

  async toTop(): Promise<void> {
    await this.frame.locator(list).evaluate(list => {
      list.scrollTop = 0;
    });
  }

  /** By the scroll bar to the end of the list. Answers how long the pictures there took after that, too. */
  async drag(seconds: number): Promise<{ watched: Watched; picturesAfter: number }> {
    const box = (await this.frame.locator(list).boundingBox())!;
    const { mouse } = this.frame.page();
    const x = box.x + box.width - 5;
    const steps = 60;
    const act = async () => {
      await mouse.move(x, box.y + 8);
      await mouse.down();
      for (let step = 1; step <= steps; step += 1) {
        await mouse.move(x, box.y + 8 + (step / steps) * box.height);
        await wait((seconds * 1000) / steps);
      }
    };
    const watched = await this.watch(act, atEnd(list));
    const stop = performance.now();
    // `waitForFunction` would read the text again at each look, which the page's content policy forbids.
    await this.frame.evaluate(
      `(async () => { while (!${picturesShown}) await new Promise(requestAnimationFrame); })()`,
    );
    const picturesAfter = performance.now() - stop;
    await mouse.up();
    return { watched, picturesAfter };
  }

  /** Begins to leaf through the list, screen by screen, until so many pictures were there. */
  async leafThrough(most: number): Promise<void> {
    await this.frame.evaluate(`globalThis.__name = named => named; globalThis.leafed = undefined;
      (${leafThrough})(${most}, () => ${picturesShown}).then(count => { globalThis.leafed = count }); 0`);
  }

  /** How many pictures it were, once that is done. */
  leafed = (): Promise<number | undefined> => this.frame.evaluate('globalThis.leafed');

  /** The addresses of the pictures on the screen. */
  shownPictures = (): Promise<string[]> =>
    this.frame.evaluate(`(${visiblePictures})().map(({ src }) => src)`);
}

// These run in the page.

const visiblePictures = () => {
  const list = document.querySelector('.photo-view .list-body');
  if (!list) return [];
  const { top, bottom } = list.getBoundingClientRect();
  return [...list.querySelectorAll('img')].filter(image => {
    const box = image.getBoundingClientRect();
    return box.bottom > top && box.top < bottom;
  });
};

export const picturesShown: Look = `(pictures => pictures.length > 0 && pictures.every(
  ({ complete, naturalWidth }) => complete && naturalWidth > 0
))((${visiblePictures})())`;

export const listShown: Look = look(() => document.querySelector('.photo-view [data-row-id]') !== null);

async function leafThrough(most: number, areShown: () => boolean): Promise<number> {
  const list = document.querySelector('.photo-view .list-body')!;
  const seen = new Set<string>();
  const frame = () => new Promise(requestAnimationFrame);
  for (;;) {
    while (!areShown()) await frame();
    for (const { dataset } of list.querySelectorAll<HTMLElement>('[data-row-id]')) seen.add(dataset.rowId!);
    const before = list.scrollTop;
    list.scrollTop += list.clientHeight;
    await frame();
    if (seen.size >= most || list.scrollTop === before) return seen.size;
  }
}
