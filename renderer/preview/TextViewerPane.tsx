import { useEffect, useState } from 'react';
import type { DiskItem } from '../../common/diskItem';
import { textParts } from '../../common/textParts';
import { diskPreviewServiceToken } from '../drive/services/DiskPreviewService';
import type { TextPreviewContent } from '../drive/services/readText';
import { useService } from '../foundation/container/useService';
import { messageOf } from '../foundation/errors';
import { translate } from '../foundation/i18n/i18n';
import { usePlatform } from '../foundation/platform/usePlatform';
import { Button, IconButton, Loading } from '../kit';
import { PreviewLayer, PreviewNotice } from './PreviewLayer';
import './TextViewerPane.css';

interface TextViewerPaneProps {
  /** Another file needs another pane. */
  item: DiskItem;
  onClose: () => void;
}

type Reading =
  { state: 'loading' } | { state: 'failed'; errorMsg: string } | ({ state: 'shown' } & TextPreviewContent);

/** Plain text, whatever the file holds: nothing in it is drawn or run. */
export function TextViewerPane({ item, onClose }: TextViewerPaneProps) {
  const previewService = useService(diskPreviewServiceToken);
  const { clipboard } = usePlatform();
  const [reading, setReading] = useState<Reading>({ state: 'loading' });
  useEffect(() => {
    let isOver = false;
    const show = (next: Reading) => isOver || setReading(next);
    previewService.fetchTextContent(item).then(
      text => show({ state: 'shown', ...text }),
      error => show({ state: 'failed', errorMsg: messageOf(error) || translate('获取文本内容失败') }),
    );
    return () => {
      isOver = true;
    };
  }, [previewService, item]);

  const copyAll = reading.state === 'shown' && (
    <IconButton
      icon="copy"
      label={translate('复制全文')}
      onClick={() => void clipboard.writeText(reading.content).catch(() => {})}
    />
  );
  return (
    <PreviewLayer title={item.name} tools={copyAll} onClose={onClose}>
      {reading.state === 'loading' && (
        <PreviewNotice>
          <Loading text={translate('加载中...')} />
        </PreviewNotice>
      )}
      {reading.state === 'failed' && (
        <PreviewNotice>
          {translate('加载失败：{{errorMsg}}', { errorMsg: reading.errorMsg })}
          <Button onClick={onClose}>{translate('关闭')}</Button>
        </PreviewNotice>
      )}
      {reading.state === 'shown' && (
        // biome-ignore lint/a11y/noNoninteractiveTabindex: keys scroll it
        <div ref={takeKeys} className="text-preview" tabIndex={0}>
          {textParts(reading.content).map((part, at) => (
            <pre key={at}>{part}</pre>
          ))}
          {reading.truncated && <p>{translate('文件过大，仅展示前 2MB 内容')}</p>}
        </div>
      )}
    </PreviewLayer>
  );
}

/** Keys scroll a text as soon as it is there, unless somebody has gone to a button meanwhile. */
function takeKeys(text: HTMLElement | null): void {
  if (!text?.parentElement?.querySelector(':focus')) text?.focus();
}
