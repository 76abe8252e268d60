/*
 * Plays one person at a client: each act rolls for one step, mostly writing, sometimes waiting,
 * restarting or being killed. What is typed goes into words and turns, which later tell what the
 * notes must hold and which turns overlapped. signIn has to come first, as it sets the client and
 * page that the steps use, and acts must follow one another, since they share one keyboard.
 */
import { setTimeout as wait } from 'node:timers/promises';
import type { Frame } from 'playwright-core';
import { type Client, demoAccount } from '../../e2e/client';
import type { Machine } from '../../e2e/machine';
import type { Dice } from './Dice';

/** Somebody wrote in a note for a while. */
export interface Turn {
  writer: string;
  /** The first word of the note, which its copies begin with, too. */
  note: string;
  from: number;
  /**
   * Infinite while the typing goes on, so that a turn which begins meanwhile counts as
   * overlapping.
   */
  until: number;
}

/** A person at a machine of their own, who writes words that nobody else does. */
export class NoteWriter {
  /** When each word was written. */
  readonly words = new Map<string, number>();
  readonly turns: Turn[] = [];
  private count = 0;
  private client!: Client;
  private page!: Frame;

  constructor(
    readonly name: string,
    private readonly machine: Machine,
    private readonly dice: Dice,
    private readonly say: (step: string) => void,
  ) {}

  async signIn(): Promise<void> {
    this.client = await this.machine.startClient();
    await this.client.signIn(demoAccount);
    await this.showNotes();
  }

  /** Does one thing, as people do. */
  async act(): Promise<void> {
    // Twenty equal chances: 12 to write (60 %), 4 to wait (20 %), and one (5 %) for each of the
    // rest.
    const steps = [
      ...Array(12).fill(() => this.write()),
      ...Array(4).fill(() => wait(this.dice.below(15_000))),
      () => this.begin(),
      () => this.press('F5'),
      () => this.quit(),
      () => this.kill(),
    ];
    await this.dice.pick(steps)();
  }

  private async write(): Promise<void> {
    const rows = this.page.locator('.note-row');
    const count = await rows.count();
    // Often in the open one.
    if (count && this.dice.below(3)) await rows.nth(this.dice.below(count)).click();
    const text = this.page.locator('.ql-editor, .cm-content');
    await text.click({ position: { x: 5, y: 5 } });
    // The first word names the note: "a-3 a3. b4." gives "a-3".
    const note = (await text.innerText()).split(/\s/, 1)[0]!;
    this.say(`writes in ${note}`);
    // New words go to the end, so the first word stays the one that names the note.
    await this.press('Control+End');
    await this.type(note, this.dice.between(1, 12));
  }

  private async begin(): Promise<void> {
    // Takes the number of the next word without using it up: at 7 the note is "a-7" and its first
    // word "a7.". Names still differ, because at least one word follows each. The hyphen keeps the
    // name from being counted as a word.
    const note = `${this.name}-${this.count}`;
    this.say(`begins ${note}`);
    await this.page.getByRole('button', { name: '新建', exact: true }).click();
    const kind = this.dice.pick(['新建笔记', 'Markdown']);
    await this.page.getByRole('menuitem', { name: kind, exact: true }).click();
    await this.page.locator('[contenteditable="true"]:focus').waitFor();
    // Whatever a new note already holds is replaced, so the name comes first.
    await this.press('Control+A');
    await this.keyboard.type(note);
    await this.type(note, this.dice.between(1, 12));
  }

  private async type(note: string, count: number): Promise<void> {
    const turn = { writer: this.name, note, from: Date.now(), until: Number.POSITIVE_INFINITY };
    this.turns.push(turn);
    for (let left = count; left; left--) {
      const word = `${this.name}${this.count++}.`;
      await this.keyboard.type(` ${word}`, { delay: this.dice.between(20, 120) });
      // Noted once it is typed in full; a word whose typing failed is not demanded later.
      this.words.set(word, Date.now());
    }
    turn.until = Date.now();
  }

  /**
   * Strikes out no words, unlike a kill: a client that quits in order has to keep all of them.
   */
  private async quit(): Promise<void> {
    this.say('quits');
    await this.client.quit();
    await this.startAgain();
  }

  /** Which may take along what was written last. */
  private async kill(): Promise<void> {
    this.say('is killed');
    const killedAt = Date.now();
    await this.machine.killClient();
    // Words typed in the last 2.5 seconds may be missing, so they are no longer demanded. For a
    // kill at 10,000 a word of 7,500 still counts and one of 7,501 doesn't. Their turns stay.
    for (const [word, time] of this.words) if (time > killedAt - 2500) this.words.delete(word);
    await this.startAgain();
  }

  /**
   * Doesn't sign in, so it relies on the client still knowing its account. The page of the old
   * client is of no more use and gets replaced.
   */
  private async startAgain(): Promise<void> {
    this.client = await this.machine.startClient();
    await this.showNotes();
  }

  private async showNotes(): Promise<void> {
    this.page = await this.client.page('index');
    await this.page.evaluate(() => {
      location.hash = '/files/note';
    });
    await this.page.locator('.ql-editor, .cm-content').waitFor();
  }

  private get keyboard() {
    return this.page.page().keyboard;
  }

  private press(key: string): Promise<void> {
    return this.keyboard.press(key);
  }
}
