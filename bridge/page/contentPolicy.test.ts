import { expect, test } from 'vitest';
import { makeConfig } from '../../common/config';
import { contentPolicy } from './contentPolicy';

test('pages show what the service keeps outside its own domain', () => {
  const config = makeConfig(0, { makerDomain: 'maker.test', storageHosts: ['files.test'] });
  const policy = contentPolicy('index.html', config);
  expect(policy).toMatch(/img-src [^;]*files\.test:\* [^;]*maker\.test/);
  expect(policy).toMatch(/frame-src [^;]*files\.test/);
});
