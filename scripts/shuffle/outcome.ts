import { setTimeout as wait } from 'node:timers/promises';
import type { Frame } from 'playwright-core';
import { until } from '../../e2e/client';
import { checkpointEndings } from '../../main/transfer/download/checkpointFiles';
import { rowTells } from './rowTells';
import type { Scene } from './Scene';
import { type Model, numberOf } from './steps';
import { type Tree, treeOfDisk } from './Tree';

/** What the transfer page tells of a task that isn't completed. */
interface Row {
  name: string;
  text: string;
}

const tabs = ['上传', '下载'] as const;

/** Lets what moves come to its end, and starts all that stands still. Answers the rows that are left. */
export async function settle(scene: Scene): Promise<Row[]> {
  await scene.setFaults([]);
  scene.makeRoom();
  // A request that hangs would fail when the button has been pressed already.
  await calm(scene);
  for (const tab of tabs) {
    const start = scene.files.frame.getByRole('button', { name: '全部开始', exact: true });
    await until(async () => {
      await openTab(scene, tab);
      if (await start.isEnabled({ timeout: 5000 })) await start.click({ timeout: 5000 });
      return true;
    }, 60_000);
  }
  await calm(scene);
  const rows: Row[] = [];
  for (const tab of tabs) {
    await openTab(scene, tab);
    rows.push(...(await rowsOf(scene.files.frame)));
  }
  // What has just come to its end stands there for a moment.
  return rows.filter(({ text }) => !text.endsWith('已完成'));
}

/** A start may ask about taken names once more. */
async function openTab(scene: Scene, tab: (typeof tabs)[number]): Promise<void> {
  if (await scene.merge.isVisible()) await scene.merge.click({ timeout: 5000 });
  await scene.transfers.open(tab);
}

/** Waits until nothing has moved for a while. */
async function calm(scene: Scene): Promise<void> {
  let since = performance.now();
  await until(async () => {
    if (await isBusy(scene)) since = performance.now();
    await wait(200);
    return performance.now() - since > 2000;
  }, 300_000);
}

async function isBusy(scene: Scene): Promise<boolean> {
  for (const tab of tabs) {
    await openTab(scene, tab);
    const pause = scene.files.frame.getByRole('button', { name: '全部暂停', exact: true });
    // The page shows what is completed by itself.
    if (!(await pause.isVisible()) || (await pause.isEnabled())) return true;
  }
  return false;
}

/** All of the list, which draws only what is in view. */
export function rowsOf(transferPage: Frame): Promise<Row[]> {
  return transferPage.evaluate(async () => {
    const found = new Map<string, Row>();
    const list = document.querySelector('.list-body');
    if (!list) return [];
    for (let top = 0; top < list.scrollHeight; top += list.clientHeight / 2) {
      list.scrollTop = top;
      await new Promise(resolve => setTimeout(resolve, 50));
      for (const row of document.querySelectorAll<HTMLElement>('.transfer-row'))
        found.set(row.dataset.rowId!, {
          name: row.querySelector('.transfer-row__name')!.textContent,
          text: row.textContent.replaceAll(/\s+/g, ' '),
        });
    }
    return [...found.values()];
  });
}

/** What is otherwise than it must be, and no row tells why. */
export async function findings(scene: Scene, model: Model, rows: Row[]): Promise<string[]> {
  const unnumbered = (name: string) => name.replace('(1)', '');
  const isTold = (file: string) =>
    file.split('/').some(part => rows.some(({ name }) => unnumbered(name).includes(unnumbered(part))));
  const mayLack = (file: string) => isTold(file) || model.loose.has(file.split('/')[0]!);
  // A task that the client has forgotten leaves what it had.
  const isLeftover = (file: string) =>
    checkpointEndings.some(ending => file.endsWith(ending) && mayLack(file.slice(0, -ending.length)));
  const compare = (place: string, wanted: Tree, found: Tree) => [
    ...Object.keys(wanted)
      .filter(file => !(file in found) && !mayLack(file))
      .map(file => `${place} lacks ${file}`),
    ...Object.keys(found)
      .filter(file => !(file in wanted) && !isLeftover(file))
      .map(file => `${place} has ${file}, which nobody put there`),
    ...Object.keys(found)
      .filter(file => file in wanted && found[file] !== wanted[file])
      .filter(file => !(mayLack(file) && model.replaced.has(found[file]!)))
      .map(file => `${place} has another content of ${file}`),
  ];
  return [
    ...rows
      // The same was sent again before an outdated one had gone up.
      .filter(({ name, text }) => !model.doomed.has(numberOf(name)) && !rowTells(text, 'upload/outdated'))
      .map(({ text }) => `Nothing is in the way of ${text}`),
    ...compare('The cloud', model.cloud, await scene.drive.tree()),
    ...compare('The disk', model.disk, treeOfDisk(scene.downloads)),
  ];
}
