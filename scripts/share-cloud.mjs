// Shares a file or folder of a running local cloud, and prints the link that downloads it:
//   npm run cloud:share -- "/Kinds"
// The path begins at the main folder of the demo account, or of the one that --uid names.
import { parseArgs } from 'node:util';
import { controlCloud } from './controlCloud.mjs';

const text = { type: 'string' };
const { values, positionals } = parseArgs({ options: { uid: text, port: text }, allowPositionals: true });
const [path] = positionals;

try {
  if (!path) throw new Error('Name a file or folder: npm run cloud:share -- "/Kinds"');
  const { share_key } = await controlCloud(values.port, 'share', { path, uid: values.uid });
  console.log(`harbel://download?share_key=${share_key}`);
} catch (error) {
  console.error(error.message);
  process.exitCode = 1;
}
