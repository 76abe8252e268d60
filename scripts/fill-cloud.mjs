// Fills a folder of a running local cloud, for a look at long lists:
//   npm run cloud:seed -- "/Big" --files=50000 --folders=20
// or with one real file of every kind:
//   npm run cloud:seed -- "/Kinds" --kinds
// The path begins at the main folder of the demo account, or of the one that --uid names.
import { parseArgs } from 'node:util';
import { controlCloud } from './controlCloud.mjs';

const text = { type: 'string' };
const { values, positionals } = parseArgs({
  options: { files: text, folders: text, uid: text, port: text, kinds: { type: 'boolean' } },
  allowPositionals: true,
});
const [path] = positionals;
const [files, folders] = [Number(values.files ?? 0), Number(values.folders ?? 0)];

try {
  if (!path) throw new Error('Name a folder: npm run cloud:seed -- "/Big" --files=50000 --folders=20');
  await controlCloud(values.port, 'fill', { path, files, folders, kinds: values.kinds, uid: values.uid });
  const made = [`${files} files`, `${folders} folders`, ...(values.kinds ? ['a file of every kind'] : [])];
  console.log(`${path} has ${made.join(', ')}.`);
} catch (error) {
  console.error(error.message);
  process.exitCode = 1;
}
