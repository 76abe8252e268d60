import type { DiskItem } from '../../../common/diskItem';
import type { DownloadLink } from '../../../common/downloadLink';
import { privatePictureMark } from '../../../common/privatePicture';
import type { Loose } from '../../../common/wire/command';
import type {
  SafeDownloadAnswer,
  SafeListAnswer,
  SafeStrategyAnswer,
  SafeWireStrategy,
} from '../../../common/wire/harbelSafeBox';
import { mapDriveLink } from '../../drive/api/downloadLinks';
import { mapEntries } from '../../drive/api/listings';
import type { SafeQuestionRef, SafeStrategy, SafeStrategyInfo } from '../records';

export interface SafeBoxListPage {
  /** Folders first. */
  items: DiskItem[];
  finishFlag: boolean;
  /** The folder above. */
  pdirKey: string;
}

const withPrivatePicture = (item: DiskItem): DiskItem => ({
  ...item,
  thumbUrl: item.thumbUrl ? item.thumbUrl + privatePictureMark : undefined,
});

export function mapListPage({ dir_list = [] }: Loose<SafeListAnswer>, listedKey: string): SafeBoxListPage {
  const [folder = {}] = dir_list;
  const items = mapEntries(folder.dir_list, folder.file_list, listedKey).map(withPrivatePicture);
  return {
    items,
    // Not every page tells whether it is the last: also behind a short one there may be more.
    finishFlag: folder.finish_flag ?? !items.length,
    pdirKey: folder.pdir_key ?? '',
  };
}

/** Some links come as a server's name and what to ask of it. Answers nothing for a file without any. */
export function mapSafeBoxLink({ file_list = [] }: Loose<SafeDownloadAnswer>): DownloadLink | undefined {
  const [entry] = file_list;
  if (!entry || entry.retcode) return undefined;
  const server = entry.https_server_name || entry.server_name;
  const built = server && entry.encode_url && `https://${server}/krn_handler/${entry.encode_url}`;
  const link = mapDriveLink(entry);
  // Where the https address is empty, that of the server comes before the plain one.
  const downloadUrl = (entry.https_download_url ?? link.downloadUrl) || built || link.downloadUrl;
  if (!downloadUrl) return undefined;
  return {
    ...link,
    // The item's own name is better than one out of the address.
    fileName: entry.filename ?? '',
    downloadUrl,
    downloadIp: link.downloadIp || (entry.download_ip ?? ''),
    fileSha1: link.fileSha1 || (entry.sha ?? ''),
    speedLimit: entry.org_speed ?? 0,
  };
}

export const toWireQuestion = ({ stepId, quesId }: SafeQuestionRef) => ({ step_id: stepId, ques_id: quesId });

export function toWireStrategy(strategy: SafeStrategy): SafeWireStrategy {
  if (strategy.kind === 'questions') {
    const items = strategy.items.map(item => ({ ...toWireQuestion(item), answer: item.answer }));
    return { verify_type: 1, items };
  }
  const proof = { verify_id: strategy.verifyId, verify_code: strategy.verifyCode };
  return strategy.kind === 'phone'
    ? { verify_type: 3, phone_item: proof }
    : { verify_type: 2, mail_item: proof };
}

export const mapQuestionRef = ({ step_id = 0, ques_id = 0 }): SafeQuestionRef => ({
  stepId: step_id,
  quesId: ques_id,
});

export const mapStrategy = ({
  phone_item,
  mail_item,
  items = [],
}: Loose<SafeStrategyAnswer>): SafeStrategyInfo => ({
  phone: phone_item?.verify_id || undefined,
  mail: mail_item?.verify_id || undefined,
  questions: items.map(mapQuestionRef),
});
