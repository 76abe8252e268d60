import { rmSync } from 'node:fs';
import { escapeHtml } from '../../common/escapeHtml';
import type { Cloud } from '../Cloud';
import type { CloudRequest } from '../CloudRequest';
import { type Answer, type Route, refuse } from '../route';
import { fittingName } from '../store/nodeName';
import type { Store } from '../store/Store';
import { drawing, nameMarkup, notice, visitorPage } from './visitorPage';
import { visitorTexts } from './visitorTexts';

/** Where people without an account send files into somebody's folder. They learn nothing of what lies there. */
export const collectPageRoutes = (cloud: Cloud, host: string): Route[] => [
  { host, method: 'GET', path: '/c/*', run: request => show(request, cloud) },
  { host, method: 'PUT', path: '/c/*', run: request => receive(request, cloud) },
];

const roomFor = (uid: number, { drive, blobs }: Store) => Math.min(drive.freeSpace(uid), blobs.diskRoom);
const tooLong = () => refuse(413, 'There is no room for it.');

function show(request: CloudRequest, { store }: Cloud): Answer {
  const texts = visitorTexts(request);
  const { say } = texts;
  const inbox = store.inboxes.get(request.after('/c/'));
  if (!inbox) return notice(texts, 404, say('收集链接无效'), say('请检查链接是否完整。'));
  if (!store.inboxes.isOpen(inbox)) {
    return notice(texts, 410, say('不再接收文件'), say('收集已停止或已过截止时间，请联系收集者。'));
  }
  const { uid, folder, expires } = inbox;
  // Asked before a file is sent, which may take an hour.
  if (Number(request.query.get('bytes')) > roomFor(uid, store)) return tooLong();
  const title = say('发送文件到“{{folder}}”', { folder: store.nodes.get(folder)!.name });
  const collector = say('由{{name}}收集', { name: texts.name(store.accounts.get(uid)!.info.nick_name) });
  const end = expires ? say('{{time}} 截止', { time: texts.time(expires) }) : say('长期收集');
  return visitorPage(texts, {
    title,
    scripts: ['collect.js', 'ownTime.js'],
    body: `<h1>${nameMarkup(title)}</h1><p>${escapeHtml(collector)} · ${end}</p>
<label class="drop"><input type="file" multiple><span class="main">${say('选择文件')}</span>${say('或把文件、文件夹拖到这里')}</label>
<p role="status"></p><ul></ul><template>${drawing('unknown')}</template>`,
  });
}

/** A file is listed when all of it has come, and the folder still collects. */
async function receive(request: CloudRequest, { store }: Cloud): Promise<Answer> {
  const { inboxes, drive, blobs, clock } = store;
  const [key = '', ...path] = request.after('/c/').split(/[\\/]/);
  const name = path.at(-1);
  const inbox = inboxes.get(key);
  if (!inbox || !name) return refuse(404, 'Not found');
  const { uid, folder: parent } = inbox;
  const closed = () => refuse(410, 'No more files are accepted.');
  if (!inboxes.isOpen(inbox)) return closed();
  const room = roomFor(uid, store);
  if (Number(request.headers['content-length']) > room) return tooLong();

  const received = await blobs.receive(request.steadyBody(), room);
  if (!received) return tooLong();
  const { draft, sha, size } = received;
  try {
    if (!inboxes.isOpen(inboxes.get(key)!)) return closed();
    store.whole(() => {
      drive.place(uid, { parent, name: fittingName(name), sha, size, replaces: 0, created: clock.now() });
      blobs.keep(draft, sha);
    });
  } finally {
    rmSync(draft);
  }
  // Not under which name: that would tell what lies in the folder.
  return { status: 201 };
}
