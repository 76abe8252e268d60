// Sends the chosen files one after the other, and shows how far each is.
const english = {
  等待发送: 'Waiting',
  已发送: 'Sent',
  发送失败: 'Not sent',
  不再接收文件: 'No longer accepted',
  收集者的空间不足: 'The collector has no room for it',
  无法读取: 'Cannot be read',
  重试: 'Try again',
  正在发送: 'Sending',
  '已全部发送，共 {{sent}} 个文件': 'All sent. Files: {{sent}}',
  '已发送 {{sent}} 个，未发送 {{failed}} 个': 'Sent: {{sent}}. Not sent: {{failed}}',
};
const say = (text, values = {}) =>
  (document.documentElement.lang === 'en' ? english[text] : text).replace(
    /{{(\w+)}}/g,
    (_, name) => values[name],
  );

const failures = { 404: '不再接收文件', 410: '不再接收文件', 413: '收集者的空间不足' };

const place = document.querySelector('.drop');
const chooser = place.querySelector('input');
const rows = document.querySelector('ul');
const whole = document.querySelector('[role=status]');
/** Ends with the last file that waits. */
let sending = Promise.resolve();
let underway = 0;

chooser.addEventListener('change', () => {
  add(chooser.files);
  chooser.value = '';
});
// On the whole page: beside the marked place, the browser would leave it to show what was dropped.
for (const type of ['dragover', 'dragleave', 'drop']) {
  addEventListener(type, event => {
    event.preventDefault();
    place.classList.toggle('over', type === 'dragover');
    if (type === 'drop') follow(addDropped(event.dataTransfer));
  });
}
addEventListener('beforeunload', event => underway && event.preventDefault());

/** People hear of the beginning and the end of all that is read and sent, not of each file. */
async function follow(work) {
  if (!underway++) whole.textContent = say('正在发送');
  await work;
  if (--underway) return;
  const failed = rows.querySelectorAll('.failed').length;
  const counts = { sent: rows.children.length - failed, failed };
  const text = failed ? '已发送 {{sent}} 个，未发送 {{failed}} 个' : '已全部发送，共 {{sent}} 个文件';
  whole.textContent = say(text, counts);
}

/** Of a folder all files, however deep; they arrive side by side. */
async function addDropped({ items }) {
  // The browser forgets them after the event. What comes from another page is a file without an entry.
  const dropped = [...items].map(item => item.webkitGetAsEntry() ?? item.getAsFile()).filter(Boolean);
  for (const each of dropped) {
    if (each instanceof File) add([each]);
    else await addEntry(each);
  }
}

async function addEntry(entry) {
  try {
    if (entry.isFile) return add([await new Promise((resolve, reject) => entry.file(resolve, reject))]);
    const reader = entry.createReader();
    const readOn = () => new Promise((resolve, reject) => reader.readEntries(resolve, reject));
    for (let part = await readOn(); part.length; part = await readOn()) {
      for (const child of part) await addEntry(child);
    }
  } catch {
    const { row, state } = addRow(entry.name);
    row.classList.add('failed');
    state.textContent = say('无法读取');
  }
}

function add(files) {
  for (const file of files) {
    queue({ file, ...addRow(file.name) });
  }
}

function addRow(text) {
  const row = document.createElement('li');
  row.className = 'file';
  const name = document.createElement('bdi');
  name.textContent = text;
  const state = document.createElement('span');
  row.append(drawing(), name, state);
  rows.append(row);
  return { row, state };
}

function drawing() {
  const picture = document.querySelector('template').content.cloneNode(true);
  return picture.firstElementChild;
}

function queue(task) {
  task.state.textContent = say('等待发送');
  task.row.classList.remove('failed');
  sending = sending.then(() => send(task));
  follow(sending);
}

async function send(task) {
  const { file, row, state } = task;
  const bar = document.createElement('progress');
  bar.setAttribute('aria-label', file.name);
  bar.value = 0;
  row.append(bar);
  const status = await put(file, part => {
    bar.value = part;
    state.textContent = `${Math.floor(part * 100)}%`;
  });
  bar.remove();
  if (status === 201) {
    state.textContent = say('已发送');
    return;
  }
  row.classList.add('failed');
  state.textContent = say(failures[status] ?? '发送失败');
  if (failures[status] === '不再接收文件') {
    for (const again of rows.querySelectorAll('button')) again.remove();
    return;
  }
  const again = document.createElement('button');
  again.textContent = say('重试');
  again.addEventListener('click', () => {
    // The button goes. From its row, the next key leads on from here.
    row.tabIndex = -1;
    row.focus();
    queue(task);
  });
  state.append(' ', again);
}

/** Answers the status, or 0 when the connection broke. What isn't accepted anyway is never sent. */
async function put(file, onProgress) {
  const asked = await fetch(`${location.pathname}?bytes=${file.size}`, { method: 'HEAD' }).catch(
    () => undefined,
  );
  if (!asked?.ok) return asked?.status ?? 0;
  return new Promise(resolve => {
    const request = new XMLHttpRequest();
    request.upload.addEventListener('progress', ({ loaded, total }) =>
      onProgress(total ? loaded / total : 1),
    );
    request.addEventListener('loadend', () => resolve(request.status));
    request.open('PUT', `${location.pathname}/${encodeURIComponent(file.name)}`);
    request.send(file);
  });
}
