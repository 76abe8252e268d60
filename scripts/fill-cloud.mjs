// Fills a folder of a running local cloud, for a look at long lists:
//   npm run cloud:seed -- "/Big" --files=50000 --folders=20
// or with one real file of every kind:
//   npm run cloud:seed -- "/Kinds" --kinds
// or of the safe box, once the account has one:
//   npm run cloud:seed -- "/Kinds" --kinds --safe-box
// or with photos of so many years, half of them in albums:
//   npm run cloud:seed -- "/照片" --photos=50000 --years=10 --albums=20
// or also makes a share group of all accounts with what lies there:
//   npm run cloud:seed -- "/Kinds" --kinds --group=合唱团
// or writes what was done lately with the files that are there, for a look at the home page:
//   npm run cloud:seed -- --activity=60
// The path begins at the main folder of the demo account, or of the one that --uid names.
import { parseArgs } from 'node:util';
import { controlCloud } from './controlCloud.mjs';

const text = { type: 'string' };
const { values, positionals } = parseArgs({
  options: {
    files: text,
    folders: text,
    photos: text,
    years: text,
    albums: text,
    group: text,
    uid: text,
    port: text,
    activity: text,
    kinds: { type: 'boolean' },
    'safe-box': { type: 'boolean' },
  },
  allowPositionals: true,
});
const [path] = positionals;
const [files, folders] = [Number(values.files ?? 0), Number(values.folders ?? 0)];

try {
  const { activity, port, uid } = values;
  if (activity) {
    await controlCloud(port, 'activity', { days: Number(activity), uid });
    console.log(`The account has ${activity} days of activity.`);
  }
  if (!path && !activity)
    throw new Error('Name a folder: npm run cloud:seed -- "/Big" --files=50000 --folders=20');
  if (path && values.photos) {
    const [photos, years, albums] = [
      Number(values.photos),
      Number(values.years ?? 10),
      Number(values.albums ?? 0),
    ];
    await controlCloud(port, 'photos', { path, photos, years, albums, uid });
    console.log(`${path} has ${photos} photos of ${years} years.`);
  } else if (path) {
    await controlCloud(port, 'fill', {
      path,
      files,
      folders,
      kinds: values.kinds,
      safe_box: values['safe-box'],
      uid,
    });
    console.log(
      `${path} has ${values.kinds ? 'a file of every kind' : `${files} files and ${folders} folders`}.`,
    );
  }
  if (path && values.group) {
    await controlCloud(port, 'group', { name: values.group, path, uid });
    console.log(`All accounts share the group ${values.group}.`);
  }
} catch (error) {
  console.error(error.message);
  process.exitCode = 1;
}
