import { command, commandsOf } from './command';

/** What an account has saved from elsewhere: texts, links, pictures, clips. */
export const harbelCollectorClient = commandsOf('harbelCollectorClient', {
  GetCollectionList: command<CollectionListRequest, CollectionListAnswer>(20000),
});

export interface CollectionListRequest {
  count: number;
  offset: number;
  order_type: number;
}

export interface CollectionListAnswer {
  Collection_items: CollectionEntry[];
  /** Another name of the same. */
  collection_list?: CollectionEntry[];
  total_count: number;
}

interface StoredPicture {
  name: string;
  uri: string;
  size: number;
}

export interface CollectionEntry {
  cid: string;
  /** 1 text, 2 link, 3 pictures, 4 voice, 5 video, 6 file, 7 place, 8 rich media. */
  type: number;
  collect_time: number;
  modify_time: number;
  /** Only the one of its type. */
  summary: {
    text_summary?: { brief: string };
    link_summary?: { title?: string; uri: string };
    gallery_summary?: { notes?: string; pic_list: StoredPicture[] };
    audio_summary?: { stt?: string; note?: string; duration: number };
    video_summary?: { title: string; snapshot: string; url: string; size: number; duration: number };
    file_summary?: { file_info: { name: string; size: number } };
    location_summary?: { name?: string; address: string };
    rich_media_summary?: { title?: string; sub_title?: string };
  };
}
