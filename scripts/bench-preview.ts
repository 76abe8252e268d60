// How soon files are found and shown, beside what the web API alone costs. Needs a built client: npm run build.
import { demoAccount } from '../e2e/client';
import { Machine } from '../e2e/machine';
import { printHeads } from './drive/figures';
import { openArchives } from './preview/archive';
import { openDocument } from './preview/document';
import { leaf } from './preview/pictures';
import { search } from './preview/search';

const machine = await Machine.start();
const cloud = machine.cloudClient();
try {
  await cloud.signIn(demoAccount);
  const client = await machine.startClient();
  const page = await client.signIn();
  printHeads('find and show');
  await leaf(page, cloud);
  await openDocument(page, cloud);
  await openArchives(page, cloud);
  await search(page, cloud);
} finally {
  await machine.stop();
}
