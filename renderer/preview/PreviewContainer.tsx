import type { DiskItem } from '../../common/diskItem';
import { CompressPreviewDialog } from '../archive/CompressPreviewDialog';
import { DocumentPreviewPage } from './DocumentPreviewPage';
import { ImageViewerOverlay } from './ImageViewerOverlay';
import type { GuideDownloadProps } from './PreviewGuide';
import { PreviewGuideDialog } from './PreviewGuideDialog';
import type { PreviewResult } from './previewFile';
import { TextViewerPane } from './TextViewerPane';

interface PreviewContainerProps extends Pick<GuideDownloadProps, 'onDownload'> {
  previewResult: PreviewResult;
  /** The pictures around the file, itself included. */
  pictures: readonly DiskItem[];
  /** Hears which file was seen last. */
  onClose: (last: DiskItem) => void;
}

/** Shows over the page what the dispatcher has found. */
export function PreviewContainer({ previewResult, pictures, onDownload, onClose }: PreviewContainerProps) {
  const { item } = previewResult;
  const props = { item, onClose: () => onClose(item) };
  switch (previewResult.type) {
    case 'image':
      return (
        <ImageViewerOverlay
          pictures={pictures}
          initialIndex={pictures.findIndex(({ key }) => key === item.key)}
          onDownload={onDownload}
          onClose={onClose}
        />
      );
    case 'document':
      return <DocumentPreviewPage {...props} previewUrl={previewResult.previewUrl} />;
    case 'text':
      return <TextViewerPane {...props} />;
    case 'compress':
      return <CompressPreviewDialog {...props} />;
    default:
      return <PreviewGuideDialog {...props} />;
  }
}
