import type { harbelFileLibClient, LibFileEntry } from '../../common/wire/harbelFileLibClient';
import type { Cloud } from '../Cloud';
import { Refusal } from '../refusal';
import type { Category } from '../store/LibraryTable';
import type { DriveNode } from '../store/NodeTable';
import { thumbAddress } from '../web/thumbs';
import { fileEntry, grandParentOf } from './entries';
import { list, text, whole } from './fields';
import type { Rows } from './row';

const words = (text: string) => text.split(' ');
const endingsOf: Partial<Record<number, string[]>> = {
  1: words('doc docx rtf xls xlsx csv ppt pptx pdf txt md ofd pages numbers key'),
  2: words('jpg jpeg png gif webp bmp svg heic tiff'),
  3: words('mp3 wav flac aac ogg wma m4a ape'),
  4: words('mp4 mov mkv avi flv wmv webm m4v'),
};
/** Those of online documents and sheets. */
const docTypesOf: Partial<Record<number, string[]>> = {
  50: words('doc form mind smartdoc'),
  51: words('sheet smartsheet'),
};

const favorites = 101;
const longestQuery = 500;

export const fileLibRows: Rows<typeof harbelFileLibClient> = {
  LibDirPathGet({ uid }, { dir_key }, { store }) {
    const path = store.drive.path(uid, text(dir_key));
    return { items: path.map(({ key, name }) => ({ dir_key: key, dir_name: name })) };
  },

  LibNewPageListGet({ uid }, { lib_id, group_id, suffix_list, count: asked, local_version }, cloud) {
    const count = whole(asked, { from: 1, to: 500, or: 100 });
    const category = categoryOf(lib_id, group_id, suffix_list);
    const found = cloud.store.library.filesAfter(uid, category, placeOf(text(local_version)), count + 1);
    const page = found.slice(0, count);
    const last = page.at(-1);
    return {
      FileItem_items: page.map(node => libraryEntry(node, cloud)),
      finish_flag: found.length <= count,
      // The place of the last entry: what goes away in front of it moves nothing.
      server_version: last ? `${last.place}_${last.key}` : text(local_version),
    };
  },

  LibInfoListGet({ uid, change }, { lib_id, count: asked }, cloud) {
    if (lib_id !== favorites) throw new Refusal(199004);
    const count = whole(asked, { from: 1, to: 500, or: 100 });
    const found = cloud.store.library.starred(uid, count + 1);
    return {
      FileItem_items: found.slice(0, count).map(node => libraryEntry(node, cloud)),
      finish_flag: found.length <= count,
      server_version: String(change),
    };
  },

  LibBatchQueryGroupStar({ uid }, { items }, { store }) {
    const asked = list(items);
    if (asked.length > longestQuery) throw new Refusal(1086);
    return {
      FileItem_items: asked.map(({ file_id }) => {
        const file = store.rights.find('change', uid, text(file_id));
        return { file_id: text(file_id), star_flag: file?.starred ? 1 : 0 };
      }),
    };
  },
};

function categoryOf(library: number, group = 0, endings: string[] = []): Category {
  const docTypes = docTypesOf[group];
  if (docTypes) return { endings: [], docTypes };
  if (!Array.isArray(endings)) throw new Refusal(199004);
  const known = endings.length ? endings.map(text) : endingsOf[library];
  if (!known) throw new Refusal(199004);
  const hasAllDocuments = library === 1 && !endings.length;
  return {
    endings: known,
    docTypes: hasAllDocuments ? Object.values(docTypesOf).flatMap(types => types!) : [],
  };
}

function placeOf(version: string): { place: number; key: string } {
  if (!version) return { place: Number.MIN_SAFE_INTEGER, key: '' };
  const [, place, key] = /^(-?\d+)_(\w+)$/.exec(version) ?? [];
  if (key === undefined) throw new Refusal(199004);
  return { place: Number(place), key };
}

function libraryEntry(node: DriveNode, cloud: Cloud): LibFileEntry {
  const { file_sha, ext_info, ...entry } = fileEntry(node, grandParentOf(node, cloud), cloud);
  const thumb = thumbAddress(node, cloud);
  return {
    ...entry,
    ...(node.starred && { star_time: node.starred }),
    signature: file_sha,
    ext_info: { ...ext_info, ...(thumb && { thumb_url: thumb }) },
  };
}
