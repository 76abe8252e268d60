import { expect, test } from 'vitest';
import { extOfName, onlineDocKindOf, onlineDocUrlOf } from './fileTypes';
import { makeThumbUrlNormalizer } from './thumbUrl';

const normalize = makeThumbUrlNormalizer({
  avatarHosts: ['avatar.example'],
  thumbnailHosts: ['thumb.example', 'thumb.localhost'],
});

test.each([
  ['http://thumb.example/a?sign=%20x', 'https://thumb.example/a?sign=%20x&size=256'],
  ['https://thumb.example/a?size=64', 'https://thumb.example/a?size=64'],
  ['http://thumb.localhost:8640/a', 'http://thumb.localhost:8640/a?size=256'],
  ['http://eu.avatar.example/a', 'https://eu.avatar.example/a'],
  ['http://myavatar.example/a', 'http://myavatar.example/a'],
  ['no address', 'no address'],
  [undefined, undefined],
])('the picture %s is fetched from %s', (address, fetched) => {
  expect(normalize(address)).toBe(fetched);
});

test.each([
  ['a.tar.GZ', 'gz'],
  ['.profile', undefined],
  ['a.', undefined],
  ['a', undefined],
])('the ending of "%s" is %s', (name, ending) => expect(extOfName(name)).toBe(ending));

test('an online document is known by its address', () => {
  const url = onlineDocUrlOf({ valdren_docs_info: { raw_doc_url: '//docs.example/smartsheet/1' } });
  expect(url).toBe('https://docs.example/smartsheet/1');
  expect(onlineDocKindOf(url!)).toBe('valdren_smart_sheet');
  expect(onlineDocKindOf('https://docs.example/sheet/1')).toBe('valdren_sheet');
  expect(onlineDocUrlOf({ valdren_docs_info: { raw_doc_url: '' } })).toBeUndefined();
});
