import { goneFolderCodes } from '../../../common/wire/goneFolderCodes';
import type { BatchDeleteRequest } from '../../../common/wire/harbelOrdiskClient';
import { type CloudDir, listCloudDir, RefusedError, type Webapp } from '../cloud';

interface TestData {
  dirs: CloudDir[];
  files: BatchDeleteRequest['file_list'];
  /** There is something that no test has made. */
  hasOthers: boolean;
}

/** As speed tests name what they make, and the service where a name was taken. */
const testNames = /^(up-[a-z]+|dir_\d+|(large|(medium|small|file)_\d+|download-speed-test)(\(\d+\))?\.bin)$/;

/** What speed tests have put into the folder, or the folder itself where there is nothing else. */
export async function findTestData(webapp: Webapp, dir: CloudDir): Promise<TestData> {
  const found: TestData = { dirs: [], files: [], hasOthers: false };
  const { dirKey, pdirKey } = dir;
  try {
    for await (const { DirItem_items = [], FileItem_items = [] } of listCloudDir(webapp, dir)) {
      for (const { file_id = '', filename = '' } of FileItem_items) {
        if (testNames.test(filename))
          found.files.push({ ppdir_key: pdirKey, pdir_key: dirKey, file_id, filename });
        else found.hasOthers = true;
      }
      for (const { dir_key = '', dir_name: name = '' } of DirItem_items) {
        const below = testNames.test(name)
          ? await findTestData(webapp, { dirKey: dir_key, pdirKey: dirKey, ppdirKey: pdirKey, name })
          : { dirs: [], files: [], hasOthers: true };
        found.dirs.push(...below.dirs);
        found.files.push(...below.files);
        found.hasOthers ||= below.hasOthers;
      }
    }
  } catch (error) {
    if (error instanceof RefusedError && goneFolderCodes.includes(error.code)) return found;
    throw error;
  }
  return found.hasOthers ? found : { dirs: [dir], files: [], hasOthers: false };
}
