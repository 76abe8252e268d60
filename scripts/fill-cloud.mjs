// Fills a folder of a running local cloud, for a look at long lists:
//   npm run cloud:seed -- "/Big" --files=50000 --folders=20
// or with one real file of every kind:
//   npm run cloud:seed -- "/Kinds" --kinds
// The path begins at the main folder of the demo account, or of the one that --uid names.
import { parseArgs } from 'node:util';

const text = { type: 'string' };
const { values, positionals } = parseArgs({
  options: { files: text, folders: text, uid: text, port: text, kinds: { type: 'boolean' } },
  allowPositionals: true,
});
const port = values.port ?? process.env.VD_CLOUD_PORT ?? 8640;
const [path] = positionals;
const [files, folders] = [Number(values.files ?? 0), Number(values.folders ?? 0)];

try {
  if (!path) throw new Error('Name a folder: npm run cloud:seed -- "/Big" --files=50000 --folders=20');
  const reply = await fetch(`http://127.0.0.1:${port}/control/fill`, {
    method: 'POST',
    headers: { 'x-cloud-control': '1', 'content-type': 'application/json' },
    body: JSON.stringify({ path, files, folders, kinds: values.kinds, uid: values.uid }),
  }).catch(() => {
    throw new Error(`No local cloud answers on port ${port}. Start one with: npm run cloud`);
  });
  if (!reply.ok) throw new Error(await reply.text());
  const made = [`${files} files`, `${folders} folders`, ...(values.kinds ? ['a file of every kind'] : [])];
  console.log(`${path} has ${made.join(', ')}.`);
} catch (error) {
  console.error(error.message);
  process.exitCode = 1;
}
