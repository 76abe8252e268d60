import type { ListLine } from '../../fileList/rows/sectionLines';
import type { CardSize } from '../../fileList/rows/useSectionList';
import type { DateSection } from './photoSections';
import type { PhotoViewProps } from './photoView';

/** In pixels, as the styles draw them. */
export const photoCard: CardSize = { width: 128, gap: 8 };
const heights = { heading: 44, row: 56, card: photoCard.width + photoCard.gap };

/** A date, or its photos. */
export interface PhotoLine extends ListLine {
  kind: 'heading' | 'photos';
  section: DateSection;
}

/** For each line the number of its first row among all, counted from 1. The last number is that behind the end. */
export function rowIndexesOf(lines: readonly ListLine[], columns: number): number[] {
  const indexes = [1];
  for (const { rowCount } of lines) indexes.push(indexes.at(-1)! + (Math.ceil(rowCount / columns) || 1));
  return indexes;
}

/** Only the grid folds dates away. */
export function photoLines(
  sections: readonly DateSection[],
  { viewMode, groupCollapse }: Pick<PhotoViewProps, 'viewMode' | 'groupCollapse'>,
): PhotoLine[] {
  const isGrid = viewMode === 'grid';
  return sections.flatMap((section): PhotoLine[] => {
    const { label, photos } = section;
    const heading = { kind: 'heading', key: label, section, height: heights.heading, rowCount: 0 } as const;
    if (isGrid && groupCollapse.isCollapsed(label)) return [heading];
    const height = isGrid ? heights.card : heights.row;
    return [heading, { kind: 'photos', key: `${label} photos`, section, height, rowCount: photos.length }];
  });
}
