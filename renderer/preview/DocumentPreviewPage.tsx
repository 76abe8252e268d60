import type { DiskItem } from '../../common/diskItem';
import { translate } from '../foundation/i18n/i18n';
import { PreviewLayer, PreviewNotice } from './PreviewLayer';
import './DocumentPreviewPage.css';

interface DocumentPreviewPageProps {
  item: DiskItem;
  /** A page of the service that shows the document. */
  previewUrl: string;
  onClose: () => void;
}

export const DocumentPreviewPage = ({ item, previewUrl, onClose }: DocumentPreviewPageProps) => (
  <PreviewLayer title={item.name} onClose={onClose}>
    {previewUrl ? (
      <iframe
        className="document-preview"
        title={item.name}
        src={previewUrl}
        sandbox="allow-scripts allow-same-origin"
      />
    ) : (
      <PreviewNotice>{translate('暂无预览链接')}</PreviewNotice>
    )}
  </PreviewLayer>
);
