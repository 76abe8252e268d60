import { useState } from 'react';
import type { DiskItem } from '../../common/diskItem';
import { selectUserInfo } from '../foundation/account/useUser';
import { useService } from '../foundation/container/useService';
import { messageOf } from '../foundation/errors';
import { translate } from '../foundation/i18n/i18n';
import { useAppSelector } from '../foundation/store/appState';
import { showFailure, showToast } from '../kit/message/feedbackToast';
import { PdfConvertError } from './PdfConvertError';
import { type ConvertedFile, pdfConvertServiceToken, pdfSizeLimit } from './PdfConvertService';
import { type PdfConvertType, pdfTargets, withoutPdf } from './pdfTargets';

export interface PdfConvertOrder {
  item: DiskItem;
  type: PdfConvertType;
  /** The new document is there. */
  onConverted: () => void;
}

export type PdfConvertState =
  | { step: 'membership' }
  | { step: 'noSpace' }
  | { step: 'running'; percent: number; isHidden: boolean; stop: AbortController }
  | { step: 'done'; file: ConvertedFile }
  /** The hint is about the PDF. */
  | { step: 'failed'; message: string; hasHint: boolean };

/** Converts one PDF at a time, and knows what has to be said of it. */
export function usePdfConvert({ onOpen }: { onOpen: (document: DiskItem) => void }) {
  const service = useService(pdfConvertServiceToken);
  const user = useAppSelector(selectUserInfo);
  const [order, setOrder] = useState<PdfConvertOrder>();
  const [state, setState] = useState<PdfConvertState>();

  const startConvert = async (next: PdfConvertOrder): Promise<void> => {
    const { item, type, onConverted } = next;
    if (state?.step === 'running') return setState({ ...state, isHidden: false });
    if (!user?.vipDetail.isSuperVip) return setState({ step: 'membership' });
    if (item.size >= pdfSizeLimit) return showFailure(translate('不支持大于200M的文件'));
    if (user.totalSpace > 0 && user.usedSpace >= user.totalSpace) return setState({ step: 'noSpace' });

    const stop = new AbortController();
    setOrder(next);
    setState({ step: 'running', percent: 0, isHidden: false, stop });
    const request = {
      fileId: item.key,
      filename: withoutPdf(item.name),
      pdirKey: item.parentKey,
      ppdirKey: item.grandParentKey ?? '',
      convertType: type,
      fileSize: item.size,
    };
    const onProgress = (percent: number) =>
      setState(last => (last?.step === 'running' ? { ...last, percent } : last));
    try {
      const file = await service.convert(request, { signal: stop.signal, onProgress });
      setState(file && { step: 'done', file });
      if (file) onConverted();
      else showToast(translate('已取消转换'));
    } catch (error) {
      const reason = error instanceof PdfConvertError ? error.reason : undefined;
      setState(
        reason === 'no_space'
          ? { step: 'noSpace' }
          : { step: 'failed', message: messageOf(error), hasHint: reason === 'failed' },
      );
    }
  };

  return {
    state,
    targetTypeName: order ? pdfTargets[order.type].label : '',
    targetFileName: order ? targetNameOf(order) : '',
    startConvert,
    cancelConvert: () => state?.step === 'running' && state.stop.abort(),
    retryConvert: () => order && void startConvert(order),
    openConvertedFile(): void {
      if (!order || state?.step !== 'done') return;
      setState(undefined);
      const { fileId: key, fileSize: size } = state.file;
      if (!key) {
        showToast(translate('请在原文档目录下查找转换后的文件'));
        return;
      }
      const { parentKey, grandParentKey } = order.item;
      const fileType = pdfTargets[order.type].ext;
      const place = { parentKey, grandParentKey, name: targetNameOf(order) };
      onOpen({ ...place, key, size, fileType, isDir: false, modifyTime: Date.now() });
    },
    /** What runs goes on. */
    close: () => setState(state?.step === 'running' ? { ...state, isHidden: true } : undefined),
  };
}

export type PdfConvert = ReturnType<typeof usePdfConvert>;

const targetNameOf = ({ item, type }: PdfConvertOrder) => `${withoutPdf(item.name)}.${pdfTargets[type].ext}`;
