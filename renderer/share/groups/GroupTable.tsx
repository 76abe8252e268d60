import { entryAttributes } from '../../fileList/controls/fileEntry';
import { gridRoles } from '../../fileList/controls/gridRoles';
import { ListBody } from '../../fileList/controls/ListBody';
import { useFileList } from '../../fileList/rows/useFileList';
import { forItemsOf, type ListRows } from '../../fileList/rows/useListRows';
import { translate } from '../../foundation/i18n/i18n';
import { Avatar, EllipsisText, IconButton } from '../../kit';
import type { ShareDirGroup } from '../records';

interface GroupTableProps {
  rows: ListRows<ShareDirGroup>;
  onOpen: (group: ShareDirGroup) => void;
  onInvite: (group: ShareDirGroup) => void;
  onMenu: (position: { x: number; y: number }, group: ShareDirGroup) => void;
}

export function GroupTable({ rows, onOpen, onInvite, onMenu }: GroupTableProps) {
  const forGroup = forItemsOf(rows);
  const { listProps, start, end } = useFileList({
    rows,
    onClick: forGroup(onOpen),
    onOpen: forGroup(onOpen),
    onMenu: (position, id) => forGroup(group => onMenu(position, group))(id),
  });
  return (
    <div {...gridRoles.plainGrid} className="group-table">
      <div {...gridRoles.row} className="group-table__head">
        <span {...gridRoles.head}>{translate('名称')}</span>
        <span {...gridRoles.head}>{translate('最近动态')}</span>
      </div>
      <ListBody {...listProps} attributes={gridRoles.body} margin={20}>
        {Array.from({ length: end - start }, (_, offset) => {
          const group = rows.itemAt(start + offset);
          return <GroupRow key={group.dirKey} group={group} onInvite={onInvite} />;
        })}
      </ListBody>
    </div>
  );
}

const GroupRow = ({ group, onInvite }: { group: ShareDirGroup } & Pick<GroupTableProps, 'onInvite'>) => (
  <div {...gridRoles.row} {...entryAttributes({ id: group.dirKey })} className="group-row">
    <span {...gridRoles.cell} className="group-row__name">
      <Avatar src={group.createUserLogo || undefined} name={group.dirName} />
      <span>
        <EllipsisText text={group.dirName} data-row-name />
        <small>{translate('{{userCount}} 位成员', { userCount: group.userCount })}</small>
      </span>
      <IconButton
        size="small"
        tabIndex={-1}
        icon="user-add"
        label={translate('邀请好友加入')}
        onClick={() => onInvite(group)}
      />
    </span>
    <span {...gridRoles.cell}>
      <EllipsisText text={group.recentOpDesc || translate('暂无动态')} />
    </span>
  </div>
);
