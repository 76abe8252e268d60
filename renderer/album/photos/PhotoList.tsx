import { useEffect, useImperativeHandle, useMemo, useRef } from 'react';
import { FileListRow } from '../../fileList/controls/FileListRow';
import { gridRoles, gridSize } from '../../fileList/controls/gridRoles';
import { ListBody } from '../../fileList/controls/ListBody';
import { ListEnd } from '../../fileList/controls/ListEnd';
import { toDiskRow } from '../../fileList/kinds/fileRow';
import { useDayBounds } from '../../fileList/rows/useDayBounds';
import { indexOfRow } from '../../fileList/rows/useRowSelection';
import { useSectionList } from '../../fileList/rows/useSectionList';
import { sizeText } from '../../files/itemDetails';
import { translate } from '../../foundation/i18n/i18n';
import type { PhotoList as LoadedPhotos } from '../library/usePhotoList';
import type { AlbumPhoto } from '../records';
import { DateSectionHeader } from './DateSectionHeader';
import { PhotoCard } from './PhotoCard';
import { type PhotoLine, photoCard, rowIndexesOf } from './photoLines';
import { photoToDiskItem } from './photoToDiskItem';
import type { PhotoViewProps } from './photoView';
import { useFoldMotion } from './useFoldMotion';
import { useHoverPrefetch } from './useHoverPrefetch';
import type { PhotoRows } from './usePhotoRows';
import { usePicking } from './usePicking';
import { usePicturesAhead } from './usePicturesAhead';

/** In pixels above and below the screen. */
const loadedAhead = 2000;

interface PhotoListProps extends PhotoViewProps {
  list: LoadedPhotos;
  shown: PhotoRows;
  /** The files that are being deleted. */
  leaving: ReadonlySet<string>;
  endText: string;
  onClick: (photo: AlbumPhoto) => void;
  onOpen: (photo: AlbumPhoto) => void;
  onMenu: (position: { x: number; y: number }) => void;
}

export function PhotoList({
  list,
  shown,
  viewMode,
  groupCollapse,
  leaving,
  endText,
  ...rest
}: PhotoListProps) {
  const { lines, unfolded: rows, selection } = shown;
  const { selected } = selection;
  const isGrid = viewMode === 'grid';
  const forPhoto = (act: (photo: AlbumPhoto) => void) => (id: string) => {
    const index = indexOfRow(rows, id);
    if (index >= 0) act(rows.itemAt(index));
  };
  const { listProps, start, end, rowsOf, columns, lastInView, lastRowInView, rowsAround, scrollToTop } =
    useSectionList({
      lines,
      rows,
      selection,
      card: isGrid ? photoCard : undefined,
      onClick: forPhoto(rest.onClick),
      onOpen: forPhoto(rest.onOpen),
      onMenu: rest.onMenu,
    });
  useImperativeHandle(rest.toTop, () => scrollToTop);
  usePicturesAhead(rows, rowsAround(loadedAhead));
  const pointerEvents = useHoverPrefetch(id => {
    const index = indexOfRow(rows, id);
    return index < 0 ? undefined : rows.itemAt(index).thumbUrl;
  });

  const { pick, pickGroup, onClickCapture } = usePicking(selection);
  const grid = useRef<HTMLDivElement>(null);
  const fold = useFoldMotion(grid, groupCollapse);

  // Every date has its year there.
  const bounds = { ...useDayBounds(), year: 0 };
  const rowIndexes = useMemo(() => rowIndexesOf(lines, columns), [lines, columns]);
  const drawPhoto = (photo: AlbumPhoto, rowIndex: number, columnIndex: number) => {
    const { key: id } = photo;
    const isDimmed = leaving.has(photo.fileId);
    const props = { id, rowIndex, selected: selected.has(id), dimmed: isDimmed, onToggle: pick };
    if (isGrid) return <PhotoCard key={id} {...props} columnIndex={columnIndex} photo={photo} />;
    const item = photoToDiskItem(photo);
    return (
      <FileListRow key={id} {...toDiskRow(item, undefined, bounds)} {...props} sizeText={sizeText([item])} />
    );
  };
  const drawLine = ({ kind, key, height, section }: PhotoLine, place: number) => {
    if (kind === 'heading') {
      const { label } = section;
      return (
        <DateSectionHeader
          key={key}
          section={section}
          height={height}
          rowIndex={rowIndexes[place]!}
          hasMore={!list.finished && section === lines.at(-1)!.section}
          selected={selected}
          onToggleGroup={pickGroup}
          isCollapsed={isGrid ? groupCollapse.isCollapsed(label) : undefined}
          onFold={fold}
        />
      );
    }
    const { above, start, end } = rowsOf(place);
    return Array.from({ length: end - start }, (_, offset) => {
      const inLine = start + offset - above;
      const rowIndex = rowIndexes[place]! + Math.floor(inLine / columns);
      return drawPhoto(rows.itemAt(start + offset), rowIndex, (inLine % columns) + 1);
    });
  };
  // In one list, so that photos stay the same elements when they come under other dates.
  const drawn = lines.slice(start, end).flatMap((line, offset) => drawLine(line, start + offset));

  const { noteLastShown } = list;
  const lastLine = lines[lastInView];
  const isFolded = isGrid && lastLine && groupCollapse.isCollapsed(lastLine.section.label);
  const lastShown = isFolded
    ? lastLine.section.photos.at(-1)
    : rows.count
      ? rows.itemAt(lastRowInView)
      : undefined;
  useEffect(() => noteLastShown(lastShown), [lastShown, noteLastShown]);
  useEffect(() => () => noteLastShown(undefined), [noteLastShown]);

  return (
    <ListBody
      {...listProps}
      bodyEvents={{
        ...listProps.bodyEvents,
        ...pointerEvents,
        onClickCapture,
      }}
      attributes={{
        ...gridRoles.grid,
        ...gridSize({
          label: translate('照片'),
          rowCount: rowIndexes.at(-1)! - 1,
          columnCount: isGrid ? columns : undefined,
        }),
      }}
      margin={isGrid ? 32 : 20}
      end={
        list.error === null && (
          <ListEnd
            // Also after a load that brought nothing new, it has to see anew whether it is in view.
            key={String(list.loading)}
            count={list.photos.length}
            isLoading={list.loading}
            isFinished={list.finished}
            error={undefined}
            endText={endText}
            onMore={list.loadMore}
            onRetry={list.loadMore}
          />
        )
      }
    >
      {isGrid ? (
        <div
          {...gridRoles.row}
          ref={grid}
          className="photo-grid"
          style={{ gridTemplateColumns: `repeat(${columns}, ${photoCard.width}px)` }}
        >
          {drawn}
        </div>
      ) : (
        drawn
      )}
    </ListBody>
  );
}
