import type { AggregatedPhotos, RecentFeedItem } from '../feed/records';
import { PhotoWall } from '../fileList/controls/PhotoWall';
import { extOfName } from '../foundation/helpers/fileTypes';

interface RecentPicturesProps {
  group: AggregatedPhotos;
  onPictureClick?: (picture: RecentFeedItem, others: readonly RecentFeedItem[]) => void;
}

export const RecentPictures = ({ group: { files, totalCount }, onPictureClick }: RecentPicturesProps) => (
  <PhotoWall
    thumbs={files.map(file => ({
      id: file.entryId,
      name: file.name,
      src: file.thumbUrl,
      fallbackExt: extOfName(file.name),
    }))}
    totalCount={totalCount}
    thumbSize={80}
    gap={6}
    onCellClick={
      onPictureClick && (key => onPictureClick(files.find(({ entryId }) => entryId === key)!, files))
    }
  />
);
