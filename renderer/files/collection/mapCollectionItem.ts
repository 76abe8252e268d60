import type { Loose } from '../../../common/wire/command';
import type { CollectionEntry } from '../../../common/wire/harbelCollectorClient';
import { translateRuntimeText } from '../../foundation/i18n/i18n';
import type { UiText } from '../../foundation/i18n/uiTexts';
import type { CollectionItem, CollectionKind } from './records';

type Summary = NonNullable<Loose<CollectionEntry>['summary']>;

/** What an entry of a kind tells beside its times. */
type Content = Partial<Pick<CollectionItem, 'title' | 'size' | 'uri' | 'thumbUrl' | 'durationMs'>>;

const kinds: Partial<Record<number, CollectionKind>> = {
  1: 'text',
  2: 'link',
  3: 'gallery',
  4: 'audio',
  5: 'video',
  6: 'file',
  7: 'location',
  8: 'richMedia',
};

const untitled: Record<CollectionKind, UiText> = {
  file: '未命名文件',
  link: '未命名链接',
  gallery: '图片收藏',
  video: '视频收藏',
  audio: '语音收藏',
  location: '位置收藏',
  richMedia: '图文收藏',
  text: '文本收藏',
  unknown: '文本收藏',
};

const contents: Record<CollectionKind, (summary: Summary) => Content> = {
  text: ({ text_summary: text }) => ({ title: text?.brief }),
  link: ({ link_summary: link }) => ({ title: link?.title ?? link?.uri, uri: link?.uri }),
  gallery({ gallery_summary: gallery }) {
    const picture = gallery?.pic_list?.[0];
    return { title: gallery?.notes || picture?.name, thumbUrl: picture?.uri, size: picture?.size };
  },
  audio: ({ audio_summary: audio }) => ({ title: audio?.stt || audio?.note, durationMs: audio?.duration }),
  video: ({ video_summary: video }) => ({
    title: video?.title,
    thumbUrl: video?.snapshot,
    uri: video?.url,
    size: video?.size,
    durationMs: video?.duration,
  }),
  file: ({ file_summary: file }) => ({ title: file?.file_info?.name, size: file?.file_info?.size }),
  location: ({ location_summary: place }) => ({ title: place?.name || place?.address }),
  richMedia: ({ rich_media_summary: media }) => ({ title: media?.title || media?.sub_title }),
  unknown: () => ({}),
};

export function mapCollectionItem(entry: Loose<CollectionEntry>): CollectionItem {
  const { cid = '', type = 0, summary = {}, collect_time = 0, modify_time = 0 } = entry;
  const kind = kinds[type] ?? 'unknown';
  const { title, size = 0, ...more } = contents[kind](summary);
  return {
    id: cid,
    kind,
    title: title || translateRuntimeText(untitled[kind]),
    size,
    ...more,
    collectTime: collect_time,
    modifyTime: modify_time,
  };
}
