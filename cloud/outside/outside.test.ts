import { Resolver } from 'node:dns/promises';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { makeConfig } from '../../common/config';
import { startTestCloud, type TestCloud } from '../testCloud';

let cloud: TestCloud;
beforeAll(async () => {
  cloud = await startTestCloud();
});
afterAll(() => cloud.stop());

test('the name server knows the names of this machine alone', async () => {
  const resolver = new Resolver();
  resolver.setServers(makeConfig(cloud.port).netdiag.publicResolvers);
  expect(await resolver.resolve4('www.harbel.localhost')).toEqual(['127.0.0.1']);
  await expect(resolver.resolve6('www.harbel.localhost')).rejects.toMatchObject({ code: 'ENODATA' });
  await expect(resolver.resolve4('harbel.example')).rejects.toMatchObject({ code: 'ENOTFOUND' });
});
