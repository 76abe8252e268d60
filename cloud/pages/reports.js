// Shows what clients have told, as it comes. Whoever can reach a collector has written these texts.
const filter = document.querySelector('input');
const list = document.querySelector('#rows');
const place = name => document.querySelector(`#${name}`);
const number = new Intl.NumberFormat(document.documentElement.lang);
const time = new Intl.DateTimeFormat(document.documentElement.lang, {
  dateStyle: 'short',
  timeStyle: 'medium',
});

const dark = matchMedia('(prefers-color-scheme: dark)');
const followTheme = () => {
  document.documentElement.dataset.theme = dark.matches ? 'dark' : 'light';
};
dark.addEventListener('change', followTheme);
followTheme();

let shown = '';
let turn = 0;
/** What is open stays open when new rows come. */
let lines = new Map();

filter.addEventListener('input', load);
load();

async function load() {
  const current = ++turn;
  try {
    const answer = await fetch(
      `/reports/rows?${filter.value && new URLSearchParams({ text: filter.value })}`,
    );
    const text = await answer.text();
    if (current !== turn) return;
    if (text !== shown) show(JSON.parse(text));
    shown = text;
    place('away').hidden = true;
  } catch {
    place('away').hidden = false;
  }
  if (current === turn) setTimeout(() => current === turn && load(), 1000);
}

function show({ rows, names, sources, missing }) {
  const next = new Map(rows.map(row => [row.id, lines.get(row.id) ?? lineOf(row)]));
  for (const [id, line] of lines) if (!next.has(id)) line.remove();
  // From the oldest on, each goes before the one that came after it: nothing that stays is moved.
  let after = null;
  for (const row of rows.toReversed()) {
    const line = next.get(row.id);
    line.querySelector('.times').textContent = row.times > 1 ? ` ×${number.format(row.times)}` : '';
    if (line.nextSibling !== after || !line.isConnected) list.insertBefore(line, after);
    after = line;
  }
  lines = next;
  place('none').hidden = rows.length > 0 || Boolean(filter.value);
  place('unmatched').hidden = rows.length > 0 || !filter.value;
  fill('sources', sources, ({ source, requests, bytes }) => [
    source,
    number.format(requests),
    number.format(bytes),
  ]);
  fill('names', names, ({ source, name, count }) => [source, name, number.format(count)]);
  fill('missing', missing, ({ source, name }) => [source, name]);
}

function lineOf({ at, source, name, uid, fields, faults, via, gzip, bytes }) {
  const { result, errorCategory, errorCode, errorMessage, msg } = fields;
  const error = errorCategory && errorCategory !== 'none' ? [errorCategory, errorCode, errorMessage] : [msg];
  const line = element('details', faults.length ? 'wrong' : '');
  const head = element('summary', 'line');
  const named = element('span', '', name);
  named.append(element('span', 'times'));
  head.append(
    element('span', '', time.format(at)),
    element('span', '', source),
    named,
    element('span', '', uid),
    element('span', '', result),
    element('span', '', error.filter(Boolean).join(' · ')),
  );
  line.append(head);
  line.addEventListener('toggle', () => line.append(detailsOf({ ...fields, via, gzip, bytes }, faults)), {
    once: true,
  });
  return line;
}

function detailsOf(fields, faults) {
  const all = element('dl');
  for (const fault of faults) all.append(element('dt', 'fault', '!'), element('dd', 'fault', fault));
  for (const [field, value] of Object.entries(fields)) {
    const text = typeof value === 'string' ? value : JSON.stringify(value);
    all.append(element('dt', '', field), element('dd', '', text));
  }
  return all;
}

function fill(id, rows, cellsOf) {
  const lines = rows.map(row => {
    const line = element('tr');
    line.append(...cellsOf(row).map(text => element('td', '', text)));
    return line;
  });
  place(id).tBodies[0].replaceChildren(...lines);
}

function element(tag, className = '', text = '') {
  const made = document.createElement(tag);
  made.className = className;
  made.textContent = text;
  return made;
}
