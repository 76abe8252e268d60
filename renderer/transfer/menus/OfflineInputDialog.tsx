import { useRef, useState } from 'react';
import { messageOf } from '../../foundation/errors';
import { translate } from '../../foundation/i18n/i18n';
import { usePlatform } from '../../foundation/platform/usePlatform';
import { Button, ModalDialog, TabStrip, TextArea } from '../../kit';
import type { OfflineTorrentFile } from '../offline/offlineRecords';
import { useTransfer } from '../useTransfer';
import './OfflineDialogs.css';

/** What the service has made of a torrent file or of links. */
export interface OfflineParsedPayload {
  source: 'torrent' | 'magnet' | 'url';
  name: string;
  torrentHex?: string;
  dirName?: string;
  /** Of links none: the service is at work on them already. */
  fileList: OfflineTorrentFile[];
  taskId?: string;
}

interface OfflineInputDialogProps {
  onParsed: (payload: OfflineParsedPayload) => void;
  onCancel: () => void;
}

/** Takes a torrent file or links. Draw it only while it is open. */
export function OfflineInputDialog({ onParsed, onCancel }: OfflineInputDialogProps) {
  const { fs } = usePlatform();
  const { parseOfflineTorrent, parseOfflineUrl } = useTransfer({ subscribeTasks: false });
  const [tab, setTab] = useState<'bt' | 'link'>('bt');
  const [text, setText] = useState('');
  const [step, setStep] = useState<'picking' | 'parsing'>();
  const [error, setError] = useState('');
  const pickButton = useRef<HTMLButtonElement>(null);
  const isParsing = step === 'parsing';
  const links = text.trim();

  const parse = async (work: () => Promise<OfflineParsedPayload | undefined>, failure: string) => {
    setError('');
    try {
      const payload = await work();
      if (!payload) return;
      // Nothing runs yet, and there is nothing to choose from.
      if (payload.source !== 'url' && !payload.fileList.length) setError(failure);
      else onParsed(payload);
    } catch (error) {
      setError(messageOf(error) || failure);
    } finally {
      setStep(undefined);
    }
  };

  const parseTorrent = async (): Promise<OfflineParsedPayload | undefined> => {
    setStep('picking');
    const { canceled, filePaths } = await fs.pickFiles();
    const [file] = filePaths;
    if (canceled || !file) return undefined;
    if (!file.toLowerCase().endsWith('.torrent')) throw new Error(translate('仅支持 .torrent 种子文件'));
    setStep('parsing');
    const torrent = (await parseOfflineTorrent.runOrThrow(file))!;
    return { source: 'torrent', ...torrent };
  };

  const parseLinks = async (): Promise<OfflineParsedPayload> => {
    setStep('parsing');
    const {
      isMagnetUrl,
      torrentHex,
      dirName,
      fileList = [],
      taskId,
    } = (await parseOfflineUrl.runOrThrow(links))!;
    return isMagnetUrl
      ? { source: 'magnet', name: dirName ?? links, torrentHex, dirName, fileList }
      : { source: 'url', name: links, fileList: [], taskId };
  };

  return (
    <ModalDialog
      open
      label={translate('BT/磁力链下载')}
      title={
        <div className="offline-input__tabs">
          {' '}
          <TabStrip
            label={translate('BT/磁力链下载')}
            activeKey={tab}
            items={[
              { key: 'bt', label: translate('BT下载'), disabled: isParsing },
              { key: 'link', label: translate('链接下载'), disabled: isParsing },
            ]}
            onChange={next => {
              setTab(next);
              setError('');
            }}
          />
        </div>
      }
      width={480}
      showClose={!isParsing}
      closeOnEsc={!isParsing}
      closeOnBackdrop={!isParsing}
      onClose={onCancel}
      initialFocus={pickButton}
      footer={
        <>
          <Button variant="outline" disabled={isParsing} onClick={onCancel}>
            {translate('取消')}
          </Button>
          {tab === 'link' && (
            <Button
              theme="primary"
              disabled={!links}
              loading={isParsing}
              onClick={() => void parse(parseLinks, translate('解析链接出错，请重试'))}
            >
              {isParsing ? translate('解析中...') : translate('下一步')}
            </Button>
          )}
        </>
      }
    >
      <div className="offline-input">
        {tab === 'bt' ? (
          <div className="offline-input__torrent">
            <Button
              ref={pickButton}
              theme="primary"
              disabled={step === 'picking'}
              loading={isParsing}
              onClick={() => void parse(parseTorrent, translate('解析种子出错，请重试'))}
            >
              {isParsing ? translate('正在解析种子...') : translate('选择本地BT文件')}
            </Button>
          </div>
        ) : (
          <TextArea
            value={text}
            // Disabled, it would lose the focus.
            readOnly={isParsing}
            placeholder={translate('支持 http/ftp/ed2k/磁力链，每行一个链接')}
            aria-label={translate('链接下载')}
            onChange={setText}
          />
        )}
        {error && (
          <p className="offline-dialog__error" role="alert">
            {error}
          </p>
        )}
        <p className="offline-input__notice">
          {translate('严禁存储、处理、传输、发布任何涉密、色情、暴力、侵权等违法违规信息')}
        </p>
      </div>
    </ModalDialog>
  );
}
