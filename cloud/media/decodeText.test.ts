import { execFileSync } from 'node:child_process';
import { expect, test } from 'vitest';
import { decodeText } from './decodeText';

const simplified = '九点十二分，系统已经启动，正在读取配置文件。';
const traditional = '九點十二分，系統已經啟動，正在讀取設定檔。';

test.each([
  { encoding: 'UTF-8', text: simplified },
  { encoding: 'GB18030', text: simplified },
  { encoding: 'GBK', text: '报告（终稿）.txt' },
  { encoding: 'BIG5', text: traditional },
  { encoding: 'BIG5', text: '報告.txt' },
  { encoding: 'UTF-16', text: simplified },
  { encoding: 'UTF-16BE', text: `\ufeff${simplified}` },
  { encoding: 'SHIFT_JIS', text: 'システムが起動しました。設定を読み込んでいます。' },
  { encoding: 'ASCII', text: 'started' },
])('a text in $encoding is readable: $text', ({ encoding, text }) => {
  const bytes = execFileSync('iconv', ['-f', 'UTF-8', '-t', encoding], { input: text });
  expect(decodeText(bytes)).toBe(text.replace('\ufeff', ''));
});

test.each(['UTF-8', 'GB18030'])('a text in %s may be cut anywhere', encoding => {
  const bytes = execFileSync('iconv', ['-f', 'UTF-8', '-t', encoding], { input: simplified });
  for (const cut of [1, 2]) expect(decodeText(bytes.subarray(0, -cut))).toBe(simplified.slice(0, -1));
});
