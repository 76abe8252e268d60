import { readFileSync } from 'node:fs';
import path from 'node:path';
import { addAccount } from './accounts/addAccount';
import { fillActivity } from './control/fillActivity';
import { folderAt } from './control/folderAt';
import { addFirstNotes } from './firstNotes';
import { seedFolder } from './ownFolders';
import type { Account } from './store/AccountTable';
import type { NewNode } from './store/NodeTable';
import type { Store } from './store/Store';

/** A file that every new cloud has; `path` begins at the main folder. */
export interface SeedFile {
  path: string;
  file: string;
  modified: string;
}

const favorites = new Set(['花田.jpg', '潮声小调.mp3', '文档/读者指南.pdf', '文档/志愿者手册.docx']);

/** Ten parts of an old computer's image fill 92 % of an account without a membership. */
const part = { size: 987842478, sha: 'd5e711994e43b0ea59b43627cedd1e5d59dcb8ce' };

/** The accounts that everybody finds, with files to try things on. All of it is there or nothing. */
export function fillAtFirstStart(store: Store): void {
  if (store.accounts.list().length) return;
  const files: SeedFile[] = JSON.parse(readFileSync(path.join(seedFolder, 'files.json'), 'utf8'));
  store.whole(() => {
    const demo = addAccount('tolvo', store, '演示账号', 'superMember');
    addSeedFiles(demo, files, store);
    addTinyFiles(demo, store);
    addOnlineDocuments(demo, store);
    addFirstNotes(demo, store);
    fillActivity(demo, 12, store);
    const ordinary = addAccount('yelk', store, '普通账号');
    const documents = files.filter(file => file.path.startsWith('文档/'));
    addSeedFiles(ordinary, documents, store);
    addBackup(ordinary, store);
  });
}

function addSeedFiles(account: Account, files: SeedFile[], store: Store): void {
  const { uid } = account;
  const { drive, blobs, library } = store;
  for (const { path: place, file, modified } of files) {
    const names = place.split('/');
    const name = names.pop()!;
    const parent = folderAt(account, names.join('/'), store);
    const content = readFileSync(path.join(seedFolder, file));
    const where = { sha: blobs.add(content), size: content.length };
    const { key } = drive.add({ uid, parent, ...fileEntry(name, where, Date.parse(modified)) });
    if (favorites.has(place)) library.setStar(key, Date.parse(modified));
  }
}

function addOnlineDocuments({ uid, main }: Account, { drive, blobs }: Store): void {
  const parent = drive.createFolder(uid, main, '笔记').key;
  const time = Date.parse('2026-06-20T19:00:00+08:00');
  for (const { doc_type, name, text } of [
    { doc_type: 'doc', name: '读书会讨论', text: '七月：航海日志\n八月：海边的植物\n' },
    { doc_type: 'sheet', name: '借书登记', text: '书名\t借书人\t归还日期\n' },
  ]) {
    const content = { sha: blobs.add(text), size: Buffer.byteLength(text) };
    drive.add({ uid, parent, doc_type, ...fileEntry(name, content, time) });
  }
}

function addTinyFiles({ uid, main }: Account, { drive, blobs, clock }: Store): void {
  const now = clock.now();
  const entries = Array.from({ length: 3000 }, (_, at) => {
    const number = String(at + 1).padStart(4, '0');
    const content = Buffer.from(`记录 ${number}\n`);
    const where = { sha: blobs.add(content), size: content.length };
    return fileEntry(`记录-${number}.txt`, where, now - at * 60_000);
  });
  drive.addAll(uid, drive.createFolder(uid, main, '三千个小文件').key, entries);
}

function addBackup({ uid, main }: Account, { drive, blobs }: Store): void {
  blobs.addZeros(part.size, part.sha);
  const time = Date.parse('2025-03-08T10:00:00+08:00');
  const entries = Array.from({ length: 10 }, (_, at) =>
    fileEntry(`旧电脑备份.img.${String(at + 1).padStart(3, '0')}`, part, time + at * 60_000),
  );
  drive.addAll(uid, drive.createFolder(uid, main, '旧电脑备份').key, entries);
}

const fileEntry = (
  name: string,
  content: { sha: string; size: number },
  time: number,
): Omit<NewNode, 'uid' | 'parent'> => ({ name, is_dir: 0, ...content, created: time, modified: time });
