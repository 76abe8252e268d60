import { hash } from 'node:crypto';
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { Frame } from 'playwright-core';
import {
  besideName,
  type Client,
  dropFiles,
  openMainFolder,
  pressKey,
  rowOf,
  showFiles,
  until,
} from '../../../e2e/client';
import { noteOpened } from '../../../e2e/editors';
import type { Machine } from '../../../e2e/machine';
import { transferPage } from '../../../e2e/transferPage';
import { FilesPage } from '../../drive/FilesPage';
import type { Dice } from '../Dice';
import { rowsOf } from '../outcome';
import { rowTells } from '../rowTells';
import { taken } from '../steps';
import type { Removal, Wish } from './Wish';

/** In milliseconds: nobody waits longer for the page. */
const patience = 8000;
/** Reasons that tell what another try replaces. */
const replacing = [
  'upload/outdated',
  'upload/replaces-newer',
  'upload/replaces-nothing',
  'upload/replaces-other',
] as const;
const emptyPlace = { x: 640, y: 600 };

interface Surroundings {
  machine: Machine;
  account: number;
  /** The name of the share group in which they work; without it, in the drive. */
  group?: string;
  dice: Dice;
  /** By their hashes, a short name of each text that anybody has written. */
  texts: Map<string, string>;
  say(step: string): void;
}

/** Somebody at a machine of their own, who writes texts that nobody else does. */
export class Person {
  wishes: Wish[] = [];
  removals: Removal[] = [];
  page!: Frame;
  private client!: Client;
  private fileNames: string[] = [];
  private folderNames: string[] = [];
  /** Of files that only folders hold. */
  private dayNames: string[] = [];
  private count = 0;
  /** Where the path of what an editor gets is written down. */
  private readonly opened: string;

  constructor(
    readonly name: string,
    private readonly around: Surroundings,
  ) {
    this.opened = noteOpened(around.machine, 'text/plain');
  }

  async signIn(): Promise<void> {
    const { machine, account } = this.around;
    this.client = await machine.startClient();
    this.takePage(await this.client.signIn(account));
  }

  /** Few names, so that everybody meets the others' files. */
  async beginRound(seed: number): Promise<void> {
    this.wishes = [];
    this.removals = [];
    this.fileNames = ['plan', 'list'].map(name => `${name} ${seed}.txt`);
    this.folderNames = ['trip', 'tour'].map(name => `${name} ${seed}`);
    this.dayNames = Array.from({ length: 16 }, (_, day) => `day ${day + 1} ${seed}.txt`);
    await this.tryTo(async () => {
      await this.showUploads();
      await this.transfers.pressIfThere('清空失败项');
    });
  }

  /** Does one thing, as people do. */
  async act(): Promise<void> {
    const { dice } = this.around;
    const steps = [
      ...Array(8).fill(this.upload),
      ...Array(8).fill(this.save),
      ...Array(4).fill(this.openDocument),
      ...Array(4).fill(this.steerUploads),
      ...Array(3).fill(this.uploadAgain),
      ...[this.editPaused, this.editPaused, this.rename, this.rename, this.remove],
      ...(this.around.group ? [] : [this.move, this.restore, this.lockAway, this.emptyBin]),
      ...[this.quit, this.kill],
    ];
    const step: () => Promise<void> = dice.pick(this.wishes.length ? steps : [this.upload]);
    await this.tryTo(() => step.call(this));
    await wait(dice.below(1500));
  }

  /** What gets in the way of one step is gone at the next. */
  async tryTo(act: () => Promise<void>): Promise<void> {
    try {
      while (await this.answerQuestion());
      await act();
    } catch (error) {
      this.say(
        `  in vain: ${String((error as Error).message)
          .split('\n', 2)
          .join(' ')}`,
      );
      await this.tidyUp().catch(() => {});
    }
  }

  /** A question about a taken name may come long after the drop. Says whether there was one. */
  async answerQuestion(mayThink = true): Promise<boolean> {
    const { dice } = this.around;
    const question = this.page.getByRole('alertdialog').filter({ hasText: /已存在，|同名文件夹无法上传/ });
    if (!(await question.isVisible())) return false;
    const askedAt = Date.now();
    const text = await question.innerText();
    const name = /"(.+)"/.exec(text)![1]!;
    if (mayThink) await wait(dice.pick([0, 0, 0, 4000, 12_000]));
    const canReplace = text.includes('已存在');
    const answer = canReplace ? dice.pick([...Array(8).fill('替换'), '跳过', '取消']) : '跳过';
    const isForAll = answer !== '取消' && !dice.below(3);
    this.say(`answers ${answer} about ${name}${isForAll ? ' and all others' : ''}`);
    const uploads = this.wishes.filter(({ isDocument }) => !isDocument);
    const asked = uploads.filter(({ names }) => names[0] === name);
    const folders = new Set(asked.map(({ file }) => path.dirname(file)));
    const isWithThem = ({ file }: Wish) => folders.has(path.dirname(file));
    const isForOne = answer !== '取消' && !isForAll;
    for (const wish of isForOne ? asked : uploads.filter(isWithThem))
      if (answer === '替换') wish.asked.push(askedAt);
      else if (!wish.asked.length) wish.isLoose = true;
    if (isForAll) await question.getByText('应用到全部').click();
    await question.getByRole('button', { name: answer === '替换' ? /^(替换|合并)$/ : answer }).click();
    await wait(200);
    return true;
  }

  async startUploads(): Promise<void> {
    await this.showUploads();
    for (const name of ['全部开始', '重试失败项']) {
      await this.transfers.pressIfThere(name);
      await wait(1000);
    }
  }

  /** Of what hasn't come to its end, the names and what is told about them. */
  async unfinished(): Promise<string[]> {
    await this.showUploads();
    await wait(200);
    const rows = await rowsOf(this.page);
    return rows.map(({ text }) => text).filter(text => !text.endsWith('已完成'));
  }

  private say = (step: string) => this.around.say(`${this.name} ${step}`);

  private async upload(): Promise<void> {
    const { dice, machine } = this.around;
    const folder = path.join(machine.folder, 'sources', String(++this.count));
    const isFolder = !dice.below(3);
    const names = this.fileNames.filter(() => !dice.below(3));
    if (isFolder) names.push(...this.dayNames.filter(() => dice.below(3)));
    if (!names.length) names.push(dice.pick(this.fileNames));
    const top = isFolder ? dice.pick(this.folderNames) : '';
    mkdirSync(path.join(folder, top), { recursive: true });
    const wishes = names.map(name =>
      this.wishFor(path.join(folder, top, name), isFolder ? [top, name] : [name]),
    );
    if (isFolder) for (const wish of wishes) wish.folder = top;
    for (const wish of wishes) this.write(wish, dice.pick([0, 0, 100_000, 1_500_000]));
    this.say(`uploads ${wishes.map(wish => `${wish.names.join('/')} (${this.textOf(wish)})`).join(', ')}`);
    await this.drop(isFolder ? [path.join(folder, top)] : wishes.map(({ file }) => file), wishes);
  }

  private async uploadAgain(): Promise<void> {
    const old = this.wishes.filter(({ isDocument, names }) => !isDocument && names.length === 1);
    if (!old.length) return;
    const { names, file, texts, sizes } = this.around.dice.pick(old);
    const wish = this.wishFor(file, names);
    wish.texts = texts.slice(-1);
    wish.sizes = sizes.slice(-1);
    this.say(`uploads ${names.join('/')} (${this.textOf(wish)}) once more`);
    await this.drop([file], [wish]);
  }

  private async drop(files: string[], wishes: Wish[]): Promise<void> {
    await this.showFiles();
    for (const wish of wishes) wish.writtenAt = Date.now();
    this.wishes.push(...wishes);
    await dropFiles(this.page, files, this.around.group ? emptyPlace : undefined);
    await wait(1000);
    while (await this.answerQuestion());
    if (this.around.dice.below(3)) return;
    this.say('pauses that at once');
    await this.showUploads();
    await this.transfers.pressIfThere('全部暂停');
  }

  private async openDocument(): Promise<void> {
    await this.showFiles();
    const name = this.around.dice.pick(await this.namesOf(this.fileNames));
    writeFileSync(this.opened, '');
    await rowOf(this.page, name).dblclick(besideName);
    await until(() => readFileSync(this.opened, 'utf8').trim(), patience);
    this.noteDocument();
  }

  /** Also one that comes late. */
  private noteDocument(): void {
    const file = existsSync(this.opened) && readFileSync(this.opened, 'utf8').trim();
    if (!file || !existsSync(file)) return;
    writeFileSync(this.opened, '');
    const text = hash('sha1', readFileSync(file, 'utf8'));
    let wish = this.wishes.find(other => other.file === file);
    if (!wish) {
      wish = { ...this.wishFor(file, [path.basename(file)]), isDocument: true };
      this.wishes.push(wish);
    }
    wish.read.push({ at: Date.now(), text });
    this.say(`reads ${path.basename(file)} (${this.around.texts.get(text) ?? text})`);
  }

  private async save(): Promise<void> {
    this.noteDocument();
    const documents = this.wishes.filter(({ isDocument, file }) => isDocument && existsSync(file));
    if (!documents.length) return this.openDocument();
    const wish = this.around.dice.pick(documents);
    this.write(wish);
    this.say(`saves ${wish.names[0]} (${this.textOf(wish)})`);
  }

  private async editPaused(): Promise<void> {
    const { dice } = this.around;
    await this.showUploads();
    if (!(await this.transfers.pressIfThere('全部暂停'))) return;
    await wait(1000);
    const names = await this.transfers.pausedNames();
    const wishes = this.wishes.filter(
      ({ isDocument, names: [name] }) => !isDocument && names.includes(name!),
    );
    // The name alone doesn't tell which of several it is.
    const wish = wishes.at(-1);
    if (wish && wishes.length === 1) {
      this.write(wish);
      this.say(`pauses all and edits ${wish.names.join('/')} (${this.textOf(wish)})`);
    } else this.say('pauses all');
    await wait(dice.below(10_000));
    if (dice.below(3)) await this.transfers.pressIfThere('全部开始');
  }

  private async steerUploads(): Promise<void> {
    const label = this.around.dice.pick(['全部暂停', '全部开始', '全部开始', '重试失败项', '重试任务']);
    await this.showUploads();
    if (label !== '重试任务') {
      if (await this.transfers.pressIfThere(label)) this.say(`presses ${label}`);
      return;
    }
    const button = this.page.getByRole('button', { name: label });
    const row = this.page.locator('.transfer-row').filter({ has: button }).first();
    if (!(await row.isVisible())) return;
    const text = (await row.textContent())!;
    const wishes = this.wishes.filter(({ names }) => names.some(name => text.includes(name)));
    this.say(`presses ${label} of ${text}`);
    if (rowTells(text, ...replacing)) for (const wish of wishes) wish.triedAgain.push(Date.now());
    await row.getByRole('button', { name: label }).click();
  }

  private async rename(): Promise<void> {
    await this.showFiles();
    const { dice } = this.around;
    const name = dice.pick(await this.namesOf([...this.fileNames, ...this.folderNames, ...this.folderNames]));
    const isFolder = !name.endsWith('.txt');
    const taken = (isFolder ? this.folderNames : this.fileNames).filter(other => other !== name);
    const next = dice.below(2) ? dice.pick(taken) : `${++this.count} ${name}`;
    this.say(`renames ${name} to ${next}`);
    for (const { names } of this.wishes) if (names.includes(name)) names.push(next);
    await rowOf(this.page, name).click(besideName);
    await new FilesPage(this.page).renameSelected(next);
  }

  private async move(): Promise<void> {
    await this.showFiles();
    const { dice } = this.around;
    const name = dice.pick(await this.namesOf([...this.fileNames, ...this.folderNames]));
    const isInFolder = await this.top.isVisible();
    const folders = isInFolder
      ? ['']
      : (await this.namesOf(this.folderNames)).filter(other => other !== name);
    const folder = dice.pick(folders);
    if (folder === undefined) return;
    this.say(`moves ${name} ${folder ? `into ${folder}` : 'to the main folder'}`);
    await rowOf(this.page, name).click(besideName);
    await this.page.locator('.files-page').getByRole('button', { name: '更多', exact: true }).click();
    await this.page.getByRole('menuitem', { name: '移动到' }).click();
    const picker = this.page.getByRole('dialog');
    // The picker begins with the main folder.
    if (folder) await picker.getByRole('treeitem', { name: folder }).click();
    await picker.getByRole('button', { name: '确认' }).click();
    await rowOf(this.page, name).waitFor({ state: 'detached' });
  }

  private async remove(): Promise<void> {
    await this.showFiles();
    const name = this.around.dice.pick(await this.namesOf([...this.fileNames, ...this.folderNames]));
    this.say(`deletes ${name}`);
    await rowOf(this.page, name).click(besideName);
    await this.press('Delete');
    const question = this.page.getByRole('alertdialog');
    await question.waitFor();
    this.removals.push({ at: Date.now(), name });
    await question.getByRole('button', { name: /^(删除|确定|确定移除)$/ }).click();
    await rowOf(this.page, name).waitFor({ state: 'detached' });
  }

  private async restore(): Promise<void> {
    await this.showBin();
    const rows = this.page.locator('[data-row-id]:visible');
    if (!(await rows.count())) return;
    const row = rows.nth(this.around.dice.below(await rows.count()));
    this.say(`restores ${await row.locator('[data-row-name]').textContent()}`);
    await row.click(besideName);
    await this.page.getByRole('button', { name: '还原', exact: true }).click();
    await this.page.getByText('还原成功').waitFor();
  }

  private async emptyBin(): Promise<void> {
    await this.showBin();
    if (!(await this.page.locator('[data-row-id]:visible').count())) return;
    await this.page.getByRole('button', { name: '清空全部', exact: true }).click();
    const question = this.page.getByRole('alertdialog');
    await question.waitFor();
    this.removals.push({ at: Date.now() });
    this.say('empties the bin');
    await wait(this.around.dice.below(5000));
    await question.getByRole('button', { name: '确定' }).click();
    await this.page.getByText('已清空回收站').waitFor();
  }

  private async lockAway(): Promise<void> {
    await this.showFiles();
    const name = this.around.dice.pick(await this.namesOf([...this.fileNames, ...this.folderNames]));
    this.say(`moves ${name} into the safe box`);
    await rowOf(this.page, name).click({ button: 'right' });
    await this.page.getByRole('menuitem', { name: '移入保险箱', exact: true }).click();
    await this.page.getByRole('alertdialog').getByRole('button', { name: '确定' }).click();
    await rowOf(this.page, name).waitFor({ state: 'detached' });
  }

  private async quit(): Promise<void> {
    this.say('quits');
    await this.client.quit();
    await this.startAgain();
  }

  private async kill(): Promise<void> {
    this.say('is killed');
    const killedAt = Date.now();
    await this.around.machine.killClient();
    for (const wish of this.wishes)
      if (!wish.isDocument && wish.writtenAt > killedAt - taken) wish.isLoose = true;
    await this.startAgain();
  }

  private async startAgain(): Promise<void> {
    this.client = await this.around.machine.startClient();
    this.takePage(await showFiles(await this.client.page('index')));
  }

  private takePage(page: Frame): void {
    page.page().setDefaultTimeout(patience);
    this.page = page;
  }

  private wishFor(file: string, names: string[]): Wish {
    const now = Date.now();
    return {
      person: this.name,
      from: now,
      names,
      file,
      isDocument: false,
      texts: [],
      sizes: [],
      writtenAt: now,
      asked: [],
      triedAgain: [],
      read: [],
      isLoose: false,
    };
  }

  /**
   * A text that nobody has written before takes the place of all that the file holds. Short ones differ in their length, by
   * which a row can be told from others of the same name.
   */
  private write(wish: Wish, length = 0): void {
    const name = `${this.name}${++this.count}`;
    const text = `${name} `.repeat(1 + length / name.length).padEnd(20 + this.count, '.');
    this.around.texts.set(hash('sha1', text), name);
    wish.texts.push(hash('sha1', text));
    wish.sizes.push(text.length);
    wish.writtenAt = Date.now();
    writeFileSync(wish.file, text);
  }

  private textOf = ({ texts }: Wish) => this.around.texts.get(texts.at(-1)!)!;

  private async showFiles(): Promise<void> {
    const { group } = this.around;
    if (group) {
      await this.showPlace('/files/share-dir');
      const row = rowOf(this.page, group).getByText(group, { exact: true });
      const head = this.page.getByRole('navigation').getByText(group, { exact: true });
      await row.or(head).first().waitFor();
      if (await row.isVisible()) await row.click();
      await head.waitFor();
      await this.press('F5');
    } else await openMainFolder(this.page);
    await wait(500);
    if (!group && !this.around.dice.below(3)) await this.enterFolder();
  }

  private async enterFolder(): Promise<void> {
    const folders = await this.namesOf(this.folderNames).catch(() => []);
    if (!folders.length) return;
    const name = this.around.dice.pick(folders);
    await rowOf(this.page, name).getByText(name, { exact: true }).click();
    await this.top.waitFor();
    this.say(`  in ${name}`);
    await wait(500);
  }

  /** The way back from a folder. */
  private get top() {
    const way = this.page.getByRole('navigation', { name: '面包屑导航' });
    return way.getByRole('button', { name: '全部', exact: true });
  }

  private async showBin(): Promise<void> {
    await this.showPlace('/files/recycle');
    await this.press('F5');
    await wait(1000);
  }

  private showPlace = (place: string) =>
    this.page.evaluate(hash => {
      location.hash = hash;
    }, place);

  private showUploads = () => this.transfers.open('上传');

  /** Those of the names that can be seen. */
  private async namesOf(names: string[]): Promise<string[]> {
    const there = await this.page.locator('[data-row-name]:visible').allTextContents();
    const found = there.filter(name => names.some(each => name.endsWith(each)));
    if (!found.length) throw new Error('nothing is there for it');
    return found;
  }

  private async tidyUp(): Promise<void> {
    if (await this.answerQuestion()) return;
    await this.press('Escape');
    await this.press('Escape');
  }

  private get transfers() {
    return transferPage(this.page);
  }

  private press = (key: string) => pressKey(this.page, key);
}
