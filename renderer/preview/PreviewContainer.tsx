import type { DiskItem } from '../../common/diskItem';
import { CompressPreviewDialog } from '../archive/CompressPreviewDialog';
import { PreviewGuideDialog } from './PreviewGuideDialog';
import type { PreviewResult } from './previewFile';

export interface PreviewContainerProps {
  previewResult: PreviewResult;
  /** The files of the list that it stands in. */
  siblings: readonly DiskItem[];
  onClose: () => void;
}

/** Shows over the page what the dispatcher has found. */
export function PreviewContainer({ previewResult: { type, item }, onClose }: PreviewContainerProps) {
  const props = { key: item.key, item, onClose };
  if (type === 'compress') return <CompressPreviewDialog {...props} />;
  return <PreviewGuideDialog {...props} />;
}
