import type { AnswerOf } from './command';
import type { harbelActClient } from './harbelActClient';
import type { harbelClipBoard } from './harbelClipBoard';
import type { harbelCloudConfig } from './harbelCloudConfig';
import type { harbelCollectorClient } from './harbelCollectorClient';
import type { harbelFileInboxClient } from './harbelFileInboxClient';
import type { harbelFileLibClient } from './harbelFileLibClient';
import type { harbelFileOperation } from './harbelFileOperation';
import type { harbelFileSearch } from './harbelFileSearch';
import type { harbelNote } from './harbelNote';
import type { harbelOdOfflineDownloadClient } from './harbelOdOfflineDownloadClient';
import type { harbelOrdisk } from './harbelOrdisk';
import type { harbelOrdiskClient } from './harbelOrdiskClient';
import type { harbelPwd } from './harbelPwd';
import type { harbelRecentFeedClient } from './harbelRecentFeedClient';
import type { harbelSafeBox } from './harbelSafeBox';
import type { harbelShare } from './harbelShare';
import type { harbelShareDir } from './harbelShareDir';

type Answers<Table> = { [Name in keyof Table]: AnswerOf<Table[Name]> }[keyof Table];
type Answer =
  | Answers<typeof harbelActClient>
  | Answers<typeof harbelClipBoard>
  | Answers<typeof harbelCloudConfig>
  | Answers<typeof harbelCollectorClient>
  | Answers<typeof harbelFileInboxClient>
  | Answers<typeof harbelFileLibClient>
  | Answers<typeof harbelFileOperation>
  | Answers<typeof harbelFileSearch>
  | Answers<typeof harbelNote>
  | Answers<typeof harbelOdOfflineDownloadClient>
  | Answers<typeof harbelOrdisk>
  | Answers<typeof harbelOrdiskClient>
  | Answers<typeof harbelPwd>
  | Answers<typeof harbelRecentFeedClient>
  | Answers<typeof harbelSafeBox>
  | Answers<typeof harbelShare>
  | Answers<typeof harbelShareDir>;

type Field<Value> = Value extends readonly (infer Item)[]
  ? Field<Item>
  : Value extends object
    ? string extends keyof Value
      ? never
      : {
          [Name in keyof Value]-?: [Name, NonNullable<Value[Name]>] | Field<NonNullable<Value[Name]>>;
        }[keyof Value]
    : never;
type KindOf<Value> = Value extends string
  ? 'text'
  : Value extends boolean | 0 | 1
    ? 'flag'
    : Value extends number
      ? 'number'
      : Value extends readonly string[]
        ? 'texts'
        : Value extends readonly object[]
          ? 'records'
          : 'record';
/** What two commands use differently, their readers have to tell apart. */
type Single<Kind, All = Kind> = Kind extends All ? ([All] extends [Kind] ? Kind : 'any') : never;
type Choice<Kind extends string> = Kind | `${Kind}!` | (Kind extends 'text' | 'number' ? 'id!' : never);
type Kinds = { [Entry in Field<Answer> as Entry[0] & string]: Choice<Single<KindOf<Entry[1]>>> };

/** Their lists come without a command. */
const ofArchives = { files: 'records!', progress: 'number' } as const;

/**
 * Of which kind the fields of answers are; a name means the same in all commands. The client relies on those with "!":
 * keys, sizes, hashes, versions, results and the lists themselves. The others are only shown.
 */
export const answerFields: Kinds & typeof ofArchives = {
  ...ofArchives,

  /** Account numbers and the like come as texts or as numbers. */
  act_id: 'id!',
  file_owner: 'id!',
  owner_uin: 'id!',
  task_id: 'id!',
  uin: 'id!',
  check_key: 'text!',
  cid: 'text!',
  code_signature: 'text!',
  cs_sig: 'text!',
  day_server_version: 'text!',
  dir_key: 'text!',
  feed_id: 'text!',
  file_id: 'text!',
  file_sha: 'text!',
  inbox_key: 'text!',
  main_dir_key: 'text!',
  markdown_content: 'text!',
  note_html_content: 'text!',
  note_id: 'text!',
  pdir_key: 'text!',
  ppdir_key: 'text!',
  public_key: 'text!',
  pwd_token: 'text!',
  recycle_dir_key: 'text!',
  recycle_file_id: 'text!',
  root_dir_key: 'text!',
  safe_box_dirkey: 'text!',
  safe_box_pdirkey: 'text!',
  safe_token: 'text!',
  server_context: 'text!',
  server_version: 'text!',
  share_key: 'text!',
  src_dir_key: 'text!',
  src_file_id: 'text!',
  torrent_hex: 'text!',
  day_feed_id: 'number!',
  error_code: 'number!',
  file_size: 'number!',
  filesize: 'number!',
  group_id: 'number!',
  note_type: 'number!',
  ques_id: 'number!',
  ret: 'number!',
  retcode: 'number!',
  step_id: 'number!',
  torrent_index: 'number!',
  verify_type: 'number!',
  file_exist: 'flag!',
  finish_flag: 'flag!',
  has_more: 'flag!',
  is_async_copy: 'flag!',
  is_correct: 'flag!',
  is_dir: 'flag!',
  is_harbel_share: 'flag!',
  is_magnet_url: 'flag!',
  is_pwd_open: 'flag!',
  overflow_flag: 'flag!',
  pwd_open: 'flag!',
  Collection_items: 'records!',
  collection_list: 'records!',
  DirItem_items: 'records!',
  FileItem_items: 'records!',
  dir_list: 'records!',
  feed_items: 'records!',
  feed_list: 'records!',
  file: 'records!',
  file_list: 'records!',
  group_items: 'records!',
  groups: 'records!',
  item_list: 'records!',
  items: 'records!',
  note_item_list: 'records!',
  note_list: 'records!',
  questions: 'records!',
  ret_item_list: 'records!',
  ret_msg: 'records!',
  rsp_item_list: 'records!',
  search_result_list: 'records!',
  task_list: 'records!',
  dir_item: 'record!',
  disk_dir_batch_list_msg_rsp: 'record!',
  feed_detail: 'record!',
  feed_info: 'record!',
  group_item: 'record!',
  item_htmltext: 'record!',
  item_markdown: 'record!',
  safe_rsp: 'record!',

  /** Common words: records that the client reads only in part may mean something else by them. */
  key: 'text',
  status: 'number',
  value: 'text',

  abstract: 'text',
  abstract_url: 'text',
  address: 'text',
  album: 'text',
  avatar: 'text',
  brief: 'text',
  button_text: 'text',
  cookie: 'text',
  cookie_name: 'text',
  cookie_value: 'text',
  desc: 'text',
  dir_name: 'text',
  dir_path: 'text',
  download_ip: 'text',
  download_url: 'text',
  encode_url: 'text',
  error_msg: 'text',
  feed_type: 'text',
  file_key: 'text',
  file_path: 'text',
  file_type: 'text',
  filename: 'text',
  format: 'text',
  group_name: 'text',
  head_img_url: 'text',
  http_doc_url: 'text',
  http_open_url: 'text',
  https_doc_url: 'text',
  https_download_url: 'text',
  https_downloaddns: 'text',
  https_head_img_url: 'text',
  https_logo: 'text',
  https_open_url: 'text',
  https_preview_url: 'text',
  https_raw_url: 'text',
  https_server_name: 'text',
  https_url: 'text',
  icon: 'text',
  inside_upload_ip: 'text',
  logo: 'text',
  name: 'text',
  nick_name: 'text',
  note: 'text',
  note_md5: 'text',
  note_summary: 'text',
  note_title: 'text',
  notes: 'text',
  op_nick_name: 'text',
  outside_download_ip: 'text',
  outside_upload_ip: 'text',
  owner_nick_name: 'text',
  owner_nickname: 'text',
  play_url: 'text',
  popup_url: 'text',
  preview_url: 'text',
  pwd: 'text',
  question: 'text',
  raw_doc_url: 'text',
  raw_url: 'text',
  restore_dir_name: 'text',
  restore_filename: 'text',
  retmsg: 'text',
  rsa_public_key: 'text',
  server_name: 'text',
  sha: 'text',
  share_name: 'text',
  share_pwd: 'text',
  short_url: 'text',
  signature: 'text',
  singer: 'text',
  snapshot: 'text',
  source: 'text',
  stt: 'text',
  sub_title: 'text',
  task_name: 'text',
  task_status_desc: 'text',
  text: 'text',
  thumb_url: 'text',
  title: 'text',
  upload_ext_info: 'text',
  upload_nickname: 'text',
  uri: 'text',
  url: 'text',
  verify_code: 'text',
  verify_id: 'text',
  zip_filename: 'text',
  block_size: 'number',
  channel_count: 'number',
  clear_time: 'number',
  collect_time: 'number',
  concurrent: 'number',
  coupon_count: 'number',
  create_time: 'number',
  current_size: 'number',
  diff_version: 'number',
  dir_count: 'number',
  dir_ctime: 'number',
  dir_dtime: 'number',
  dir_mtime: 'number',
  dir_status: 'number',
  dir_total: 'number',
  dir_ttl: 'number',
  done: 'number',
  down_cnt: 'number',
  duration: 'number',
  expired_time: 'number',
  fail_retry_count: 'number',
  feed_ctime: 'number',
  feed_mtime: 'number',
  file_count: 'number',
  file_ctime: 'number',
  file_dtime: 'number',
  file_mtime: 'number',
  file_status: 'number',
  file_total: 'number',
  file_total_num: 'number',
  file_ttl: 'number',
  file_version: 'number',
  flow_file_size: 'number',
  freed_index_cnt: 'number',
  freed_space: 'number',
  group_ctime: 'number',
  group_mtime: 'number',
  harbel_end_time: 'number',
  harbel_flag: 'number',
  height: 'number',
  high_prority: 'number',
  https_server_port: 'number',
  left_cleaning_days: 'number',
  left_frozen_days: 'number',
  level: 'number',
  lib_id: 'number',
  modify_time: 'number',
  note_count: 'number',
  note_ctime: 'number',
  note_mtime: 'number',
  org_speed: 'number',
  page_count: 'number',
  page_size: 'number',
  pdir_mtime: 'number',
  pic_count: 'number',
  pwd_retry_cnt: 'number',
  remain_flow_size: 'number',
  remain_space: 'number',
  remain_time: 'number',
  server_port: 'number',
  size: 'number',
  speed_limit: 'number',
  star_flag: 'number',
  star_time: 'number',
  super_vip_end_time: 'number',
  take_time: 'number',
  task_size: 'number',
  task_status: 'number',
  total: 'number',
  total_count: 'number',
  total_dir_cnt: 'number',
  total_dir_count: 'number',
  total_file_count: 'number',
  total_file_size: 'number',
  total_flow_size: 'number',
  total_number: 'number',
  total_page: 'number',
  total_space: 'number',
  type: 'number',
  upload_flow_flag: 'number',
  upload_speed: 'number',
  used_flow_size: 'number',
  used_space: 'number',
  user_status: 'number',
  video_count: 'number',
  view_cnt: 'number',
  width: 'number',
  enable_user_oper: 'flag',
  harbel_vip: 'flag',
  has_dir: 'flag',
  is_safe_box_open: 'flag',
  is_set: 'flag',
  is_set_phone: 'flag',
  need_popup: 'flag',
  old_harbel_vip: 'flag',
  old_super_vip: 'flag',
  super_vip: 'flag',
  top_flag: 'flag',
  year_vip: 'flag',
  pic_list: 'records',
  user_list: 'records',
  audio_summary: 'record',
  create_user: 'record',
  dir_detail_info: 'record',
  dst_group_item: 'record',
  ext_info: 'record',
  file_info: 'record',
  file_item: 'record',
  file_summary: 'record',
  gallery_summary: 'record',
  harbel_share_auth_info: 'record',
  harbel_vip_info: 'record',
  harbel_vip_level_info: 'record',
  high_speed_flow_info: 'record',
  link_summary: 'record',
  location_summary: 'record',
  mail_item: 'record',
  note_basic_info: 'record',
  note_item: 'record',
  notion: 'record',
  phone_item: 'record',
  popup: 'record',
  recent_op_info: 'record',
  rich_media_summary: 'record',
  safe_strategy: 'record',
  search_high_light_info: 'record',
  space_clean_info: 'record',
  text_summary: 'record',
  valdren_docs_info: 'record',
  video_summary: 'record',
  yellow_bar: 'record',
  key_word_high_light: 'texts',
  thumb_url_list: 'texts',
  /** One note, or a list of others. */
  item: 'any',
  summary: 'any',
};
