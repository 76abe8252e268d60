import { expect, test } from 'vitest';
import { previewTypeOf } from './previewTypeOf';

const tenMiB = 10 * 1024 * 1024;

test.each<[string, string, object?]>([
  ['照片.JPG', 'image'],
  ['照片.heic', 'image'],
  ['扫描.tiff', 'none'],
  ['影片.mp4', 'video'],
  ['声音.wma', 'video'],
  ['声音.mp3', 'none'],
  ['书.pdf', 'document'],
  ['便条.txt', 'document'],
  ['信.docx', 'office'],
  ['表.csv', 'none'],
  ['信.rtf', 'none'],
  ['包.7Z', 'compress'],
  ['包.tar', 'none'],
  ['网页.html', 'text'],
  ['日志.LOG', 'text', { size: tenMiB }],
  ['日志.log', 'none', { size: tenMiB + 1 }],
  ['.gitignore', 'none'],
  ['没有结尾.', 'none'],
  ['文档', 'valdrenDoc', { fileType: 'valdren_doc' }],
  ['导图', 'valdrenDoc', { fileType: 'valdren_mindmap' }],
  ['叫做照片的文件夹.jpg', 'none', { isDir: true }],
])('%s is shown as %s', (name, type, fields = {}) => {
  const item = { key: 'k', parentKey: 'p', name, isDir: false, size: 1, modifyTime: 0, ...fields };
  expect(previewTypeOf(item)).toBe(type);
});
