import { memo, type ReactNode } from 'react';
import { FileThumb } from '../../fileList/controls/FileThumb';
import { entryAttributes } from '../../fileList/controls/fileEntry';
import { gridRoles } from '../../fileList/controls/gridRoles';
import { EllipsisText, KitIcon } from '../../kit';
import { albumNameOf } from '../albumNameOf';
import type { AlbumGroup } from '../records';
import './AlbumCard.css';

interface CardProps {
  id: string;
  cover: ReactNode;
  /** A plain click anywhere on it opens it. */
  opens?: boolean;
  children: ReactNode;
}

const Card = ({ id, cover, opens, children }: CardProps) => (
  <div
    {...entryAttributes({ id })}
    {...gridRoles.cell}
    data-row-name={opens ? '' : undefined}
    className="album-card"
  >
    <div className="album-card__cover">{cover}</div>
    {children}
  </div>
);

interface AlbumCardProps {
  group: AlbumGroup;
  /** Stands in the name's place while it is edited. */
  nameField?: ReactNode;
}

export const AlbumCard = memo(function AlbumCard({ group, nameField }: AlbumCardProps) {
  const { groupId, totalCount, coverUrl } = group;
  return (
    <Card
      id={String(groupId)}
      opens={!nameField}
      cover={<FileThumb src={coverUrl} fallbackType="image" size={160} iconSize={64} />}
    >
      {nameField || (
        <div className="album-card__name">
          <EllipsisText text={albumNameOf(group)} />
          <span>({totalCount})</span>
        </div>
      )}
    </Card>
  );
});

export const NewAlbumCard = ({ id, label }: { id: string; label: string }) => (
  <Card id={id} opens cover={<KitIcon id="add" size={32} />}>
    <div className="album-card__name">{label}</div>
  </Card>
);
