import type { SelectedFiles } from '../drive/SelectedFiles';
import type { FileFeature } from '../fileList/fileMenus';
import { extOfName } from '../foundation/helpers/fileTypes';
import { translate } from '../foundation/i18n/i18n';
import { usePreview } from '../preview/usePreview';
import { PdfConvertDialog } from './PdfConvertDialog';
import { type PdfConvertType, pdfTargets } from './pdfTargets';
import { usePdfConvert } from './usePdfConvert';

/** Makes an office document of the selected PDF, beside it. */
export function usePdfConversion({ selected, path, gathered, refresh }: SelectedFiles): FileFeature {
  const { previewFile, preview } = usePreview();
  const conversion = usePdfConvert({
    onConverted: () => void refresh(),
    onOpen: document => void previewFile(document),
  });
  const item = selected.length === 1 ? selected[0] : undefined;
  const isPdf = item && !item.isDir && (item.fileType || extOfName(item.name))?.toLowerCase() === 'pdf';
  const entry = (type: PdfConvertType) => ({
    key: type,
    label: pdfTargets[type].label,
    onClick: () => void conversion.startConvert(item!, type),
  });
  return {
    actions:
      isPdf && path && !gathered
        ? {
            convertPdf: {
              label: translate('PDF转Office文档'),
              icon: 'file-edit',
              children: [entry('word'), entry('excel'), entry('ppt')],
            },
          }
        : {},
    dialogs: (
      <>
        <PdfConvertDialog {...conversion} />
        {preview}
      </>
    ),
  };
}
