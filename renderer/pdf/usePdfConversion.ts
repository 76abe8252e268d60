import { use } from 'react';
import type { SelectedFiles } from '../drive/SelectedFiles';
import type { FileFeature } from '../fileList/fileMenus';
import { extOfName } from '../foundation/helpers/fileTypes';
import { translate } from '../foundation/i18n/i18n';
import { PdfConvertContext } from './PdfConvertHost';
import { type PdfConvertType, pdfTargets } from './pdfTargets';

/** Makes an office document of the selected PDF, beside it. */
export function usePdfConversion({ selected, path, gathered, refresh }: SelectedFiles): FileFeature {
  const startConvert = use(PdfConvertContext);
  const [item] = selected;
  if (!item || item.isDir || selected.length > 1 || !path || gathered) return { actions: {} };
  if ((item.fileType || extOfName(item.name))?.toLowerCase() !== 'pdf') return { actions: {} };

  const entry = (type: PdfConvertType) => ({
    key: type,
    label: pdfTargets[type].label,
    onClick: () => startConvert({ item, type, onConverted: () => void refresh() }),
  });
  return {
    actions: {
      convertPdf: {
        label: translate('PDF转Office文档'),
        icon: 'file-edit',
        children: [entry('word'), entry('excel'), entry('ppt')],
      },
    },
  };
}
