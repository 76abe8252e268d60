import type { Loose } from '../../../common/wire/command';
import type { DocPreviewAnswer } from '../../../common/wire/harbelOrdiskClient';

export interface DocPreviewInfo {
  previewUrl: string;
  fileType?: string;
  pageCount?: number;
  cookieName?: string;
  cookieValue?: string;
  cookieDomain?: string;
}

export interface VideoPlayInfo {
  playUrl: string;
  duration?: number;
  format?: string;
}

export interface CloudPlayInfo {
  originVideoPlayInfo?: {
    httpsDownloadUrl?: string;
    downloadUrl?: string;
    cookieName?: string;
    cookieValue?: string;
  };
  hdVideoExists: boolean;
  hdVideoPlayInfo?: {
    retcode?: number;
    transcodeStatus?: number;
    retmsg?: string;
    httpsCospath?: string;
    dlProxyHttpsCosPath?: string;
    fileSize?: number;
    cosAuthorization?: string;
  };
}

export interface CloudPlayAnswer {
  retcode?: number;
  msg?: string;
  result?: {
    origin_video_play_info?: {
      https_download_url?: string;
      download_url?: string;
      cookie_name?: string;
      cookie_value?: string;
    };
    hd_video_exists?: boolean;
    hd_video_play_info?: {
      retcode?: number;
      transcode_status?: number;
      retmsg?: string;
      https_cospath?: string;
      dl_proxy_https_cos_path?: string;
      file_size?: number;
      cos_authorization?: string;
    };
  };
}

export const mapDocPreview = (answer: Loose<DocPreviewAnswer>): DocPreviewInfo => ({
  previewUrl: answer.https_download_url || answer.https_preview_url || answer.preview_url || '',
  fileType: answer.file_type,
  pageCount: answer.total_page ?? answer.page_count,
  cookieName: answer.cookie_name,
  cookieValue: answer.cookie,
  cookieDomain: answer.https_downloaddns,
});

export function mapCloudPlayInfo(result: CloudPlayAnswer['result'] = {}): CloudPlayInfo {
  const { origin_video_play_info: origin, hd_video_play_info: hd, hd_video_exists } = result;
  return {
    originVideoPlayInfo: origin && {
      httpsDownloadUrl: origin.https_download_url,
      downloadUrl: origin.download_url,
      cookieName: origin.cookie_name,
      cookieValue: origin.cookie_value,
    },
    hdVideoExists: Boolean(hd_video_exists),
    hdVideoPlayInfo: hd && {
      retcode: hd.retcode,
      transcodeStatus: hd.transcode_status,
      retmsg: hd.retmsg,
      httpsCospath: hd.https_cospath,
      dlProxyHttpsCosPath: hd.dl_proxy_https_cos_path,
      fileSize: hd.file_size,
      cosAuthorization: hd.cos_authorization,
    },
  };
}
