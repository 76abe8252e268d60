import type { harbelFileLibClient, LibFileEntry } from '../../common/wire/harbelFileLibClient';
import type { Cloud } from '../Cloud';
import { thumbAddress } from '../contents/thumbs';
import { list, natural, text, whole } from '../fields';
import { Refusal } from '../refusal';
import type { Category } from '../store/LibraryTable';
import type { DriveNode } from '../store/NodeTable';
import { fileEntry, grandParentOf } from './entries';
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

const pictures = 2;
/** As a photo library has them: the one that was taken last comes first. */
const byDateTaken = 3;
const favorites = 101;
const longestQuery = 500;

export const fileLibRows: Rows<typeof harbelFileLibClient> = {
  LibDirPathGet({ uid }, { dir_key }, { store }) {
    const path = store.drive.path(uid, text(dir_key));
    return { items: path.map(({ key, name }) => ({ dir_key: key, dir_name: name })) };
  },

  async LibNewPageListGet({ uid }, request, cloud) {
    const { lib_id, group_id, suffix_list, sort_type, local_version } = request;
    const { library, albums } = cloud.store;
    const count = whole(request.count, { from: 1, to: 500, or: 100 });
    const after = placeOf(text(local_version));
    const isAlbum = lib_id === pictures && sort_type === byDateTaken;
    if (isAlbum) await cloud.pictureReader.readNew();
    const found = isAlbum
      ? albums.photosAfter(uid, natural(group_id), after, count + 1)
      : library.filesAfter(uid, categoryOf(lib_id, group_id, suffix_list), after, count + 1);
    const page = found.slice(0, count);
    const last = page.at(-1);
    return {
      FileItem_items: page.map(node => libraryEntry(node, cloud)),
      finish_flag: found.length <= count,
      // The place of the last entry: what goes away in front of it moves nothing.
      server_version: last ? `${isAlbum ? last.photo_place : last.place}_${last.key}` : text(local_version),
    };
  },

  async LibPageListGet({ uid }, { lib_id, group_id, offset, count: asked }, cloud) {
    // 0 stands for all photos; there is nothing else to ask for.
    if (lib_id !== pictures || group_id) throw new Refusal(199004);
    const count = whole(asked, { from: 1, to: 500, or: 100 });
    const skipped = natural(offset);
    await cloud.pictureReader.readNew();
    const page = cloud.store.albums.photosFrom(uid, skipped, count);
    return { FileItem_items: page.map(node => libraryEntry(node, cloud)) };
  },

  async LibGetPicGroup({ uid }, _data, cloud) {
    await cloud.pictureReader.readNew();
    return {
      groups: cloud.store.albums.list(uid).map(({ id, name, total, videos, cover }) => ({
        group_id: id,
        group_name: name,
        total_count: total,
        pic_count: total - videos,
        video_count: videos,
        top_flag: false,
        ...(cover && { file_item: libraryEntry(cover, cloud) }),
      })),
    };
  },

  LibCreatePicGroup({ uid }, { group_name }, { store }) {
    return { group_id: store.albums.add(uid, text(group_name)), group_name };
  },

  LibModPicGroup({ uid }, { group_id, dst_group_name }, { store }) {
    store.albums.rename(uid, natural(group_id), text(dst_group_name));
    return {};
  },

  LibDeletePicGroup({ uid }, { group_id }, { store }) {
    store.albums.remove(uid, natural(group_id));
    return {};
  },

  LibSetGroupCover({ uid }, { group_id, file_id }, { store }) {
    store.albums.setCover(uid, natural(group_id), text(file_id));
    return {};
  },

  LibBatchMovePicToGroup({ uid }, { src_group_id, dst_group_id, items }, { store }) {
    const keys = list(items).map(({ file_id }) => text(file_id));
    store.albums.move(uid, keys, natural(src_group_id), natural(dst_group_id));
    return {};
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
  const thumb = thumbAddress(node.uid, node, cloud);
  const { width, height } = cloud.store.pictures.get(file_sha) ?? {};
  return {
    ...entry,
    ...(node.starred && { star_time: node.starred }),
    signature: file_sha,
    ext_info: {
      ...ext_info,
      // Some clients read the first, some the second.
      ...(thumb && { https_url: thumb, thumb_url: thumb }),
      ...(width && height && { width, height }),
      ...(node.taken && { take_time: node.taken }),
    },
  };
}
