import { expect, test } from 'vitest';
import { cleanPageRecords } from './cleanPageRecord';

const folder = 'file:///home/li/harbel/renderer/';

test.each([
  [`TypeError: x\n    at f (${folder}assets/main.js:10:5)`, 'TypeError: x\n    at f (assets/main.js:10:5)'],
  [`${folder}index.html#/search?keyword=工资`, 'index.html#/search'],
  [`${folder}index.html#/search?q=plan%20(Anna)%20li's%20(b)`, 'index.html#/search'],
  [`(https://h.de/Anna's%20(b).jpg) at (${folder}a.js:1:2),'Anna')`, "(h.de at (a.js:1:2')"],
  ['http://thumb.harbel.localhost:8640/a/b?sig=1', 'thumb.harbel.localhost:8640'],
  ['blob:null/1234', '[url]'],
  ["open '/home/li/工资 表.xlsx'", "open '[path]'"],
  ['找不到 工资表', '*** ***'],
  [
    String.raw`Error.message: for \hello li\ \n  Error.stack: Error: for \hello li\\n    at JSON.parse (<anonymous>)`,
    'Error: for "***"\n    at JSON.parse (<anonymous>)',
  ],
  [String.raw`Error.message: the \ of li \n  Error.stack: undefined`, 'the "***"'],
])('%s', (text, cleaned) => {
  const snapshootInfo = JSON.stringify({ view: { url: text } });
  const record = {
    timestamp: 1,
    msg: text,
    urlQuery: 'q',
    nextHopProtocol: 'http/1.1',
    request: { reqHeaders: {}, url: text },
    snapshootInfo,
  };
  expect(cleanPageRecords([record], folder)).toEqual([
    {
      timestamp: 1,
      msg: cleaned,
      nextHopProtocol: 'http/1.1',
      request: { url: cleaned },
      snapshootInfo: JSON.stringify({ view: { url: cleaned } }),
    },
  ]);
});
