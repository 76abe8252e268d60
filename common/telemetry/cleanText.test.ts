import { expect, test } from 'vitest';
import { sanitizeErrorMessage, withoutPrivateParts, withoutPrivateTrail } from './cleanText';

test.each([
  ["open '/home/li/我的文档/离婚协议 张三.pdf'", "open '[path]'"],
  ["rename '/home/li/it's mine/a' -> '/media/李 四/b'", "rename '[path]'"],
  ['无法写入 /run/media/li/我的 盘/照片', '无法写入 [path]'],
  ['C:\\Users\\li\\data failed for reports.pdf', '[path] failed for re***ts.pdf'],
  ['EIO: I/O error, read', 'EIO: I O error, read'],
  ['工资.xlsx 已损坏', '*.xlsx 已损坏'],
  ['文件「离婚协议 (张三)」不存在', '文件「***」不存在'],
  ['{"uid_key":"8f3a"}', '{"[redacted]"}'],
  ['Authorization: Bearer abc.def', '[redacted]'],
  ['sent with safeToken=8f3a, then left', 'sent with [redacted], then left'],
  [
    `Unexpected token 'h', "hello li"... is not valid JSON`,
    `Unexpected token 'h', "***"... is not valid JSON`,
  ],
  ['Unexpected token, "hello li', 'Unexpected token, "***'],
  ["open '/home/li/离婚 协", "open '***"],
  ['GET http://www.harbel.localhost/s?q=张三 failed', 'GET [url] failed'],
  ['file:///home/li/My Plans/a.txt is gone', '[path] is gone'],
  ['connect ECONNREFUSED 127.0.0.1:8640', 'connect ECONNREFUSED 127.0.0.1:8640'],
  [
    "Cannot read properties of undefined (reading 'name')",
    "Cannot read properties of undefined (reading 'name')",
  ],
  ['no key 0123456789abcdef0123456789abcdef', 'no key [redacted]'],
  ['', ''],
])('%s', (text, cleaned) => expect(sanitizeErrorMessage(text)).toBe(cleaned));

test.each(['离婚协议 (张三) 二稿.pdf', '张三', 'my secret plan.marked', 'a b [1].txt'])(
  'a name that the caller knows goes wherever it stands: %s',
  name => {
    const cleaned = withoutPrivateParts(`Could not send ${name} (${encodeURIComponent(name)}) to the drive`, [
      name,
    ]);
    for (const word of ['张三', '离婚', 'secret', 'marked', 'b [1']) expect(cleaned).not.toContain(word);
    expect(decodeURIComponent(cleaned)).toContain('to the drive');
  },
);

test('a long text takes no time', () => {
  const before = process.cpuUsage();
  for (const part of ['/a b', "'/", 'token="', 'a.b', '「', 'x/']) sanitizeErrorMessage(part.repeat(50_000));
  expect(process.cpuUsage(before).user).toBeLessThan(1_000_000);
});

test('a trail names own files alone', () => {
  const trail = [
    "Error: ENOENT: no such file or directory, open '/home/li/工资 表.xlsx'",
    '    at Object.open (node:internal/fs:12:3)',
    '    at async Store.read (file:///opt/harbel/main/index.js:40:7)',
    '    at /home/li/扩展/a.js:1:2',
    "    at process.<anonymous> (data:text/javascript,open('%E5%AF%86'%20(li)):1:37)",
  ].join('\n');
  expect(withoutPrivateTrail(trail, '/opt/harbel/').split('\n')).toEqual([
    "Error: ENOENT: no such file or directory, open '[path]'",
    '    at Object.open (node:internal/fs:12:3)',
    '    at async Store.read (main/index.js:40:7)',
    '    at [path]:1:2',
    '    at process.<anonymous> ([path]:1:37)',
  ]);
});
