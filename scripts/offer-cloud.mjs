// Has a running local cloud offer a release of the client, as `npm run release` has made it:
//   npm run cloud:offer -- 97               also --mandatory, and --share=50 for one half of all clients
//   npm run cloud:offer -- none             ends all offers
import { readdirSync } from 'node:fs';
import path from 'node:path';
import { fileURLToPath } from 'node:url';
import { parseArgs } from 'node:util';
import { controlCloud } from './controlCloud.mjs';

const text = { type: 'string' };
const { values, positionals } = parseArgs({
  options: { mandatory: { type: 'boolean' }, share: text, port: text },
  allowPositionals: true,
});
const releases = fileURLToPath(new URL('../release/', import.meta.url));

try {
  const [build] = positionals;
  if (!build) throw new Error('Name the build number of a release, or "none": npm run cloud:offer -- 97');
  const { mandatory, share = '100', port } = values;
  const offer = build === 'none' ? {} : { folder: folderOf(build), mandatory, share: Number(share) };
  const { version } = await controlCloud(port, 'update-offer', offer, 'PUT');
  console.log(version ? `${version} is on offer` : 'nothing is on offer');
} catch (error) {
  console.error(error.message);
  process.exitCode = 1;
}

function folderOf(build) {
  let names = [];
  try {
    names = readdirSync(releases);
  } catch {}
  const name = names.find(each => each.endsWith(`.${build}`));
  if (!name)
    throw new Error(
      `There is no release ${build}. Make it with: npm run release -- --build=${build} --notes="…"`,
    );
  return path.join(releases, name);
}
