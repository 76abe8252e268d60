import { FileTypeIcon } from '../../fileList/controls/FileTypeIcon';
import { entryAttributes } from '../../fileList/controls/fileEntry';
import { gridRoles } from '../../fileList/controls/gridRoles';
import { translate } from '../../foundation/i18n/i18n';
import { Checkbox, EllipsisText, IconButton, KitIcon, Tag } from '../../kit';
import type { ShareRow } from './shareRows';

interface ShareListRowProps {
  row: ShareRow;
  /** A row without one can't be selected. */
  id?: string;
  rowIndex?: number;
  selected: boolean;
  onToggle: (id: string) => void;
  onVisit: () => void;
  /** The code is readable. */
  isRevealed: boolean;
  onReveal: () => void;
}

export const ShareListRow = ({
  row,
  id,
  rowIndex,
  selected,
  onToggle,
  onVisit,
  ...code
}: ShareListRowProps) => (
  <div {...entryAttributes({ id, selected, rowIndex })} {...gridRoles.row} className="file-row">
    <span {...gridRoles.cell}>
      {id && (
        <Checkbox tabIndex={-1} aria-label={row.name} checked={selected} onChange={() => onToggle(id)} />
      )}
    </span>
    <span {...gridRoles.cell} className="file-row__name">
      <FileTypeIcon type="link" size={32} />
      <div className="share-list__about">
        <div className="share-list__name">
          <EllipsisText text={row.name} />
          {row.isExpired && <Tag text={translate('已失效')} />}
          {row.sharePwd && (
            <span role="img" aria-label={translate('已加密')}>
              <KitIcon id="lock" size={12} />
            </span>
          )}
        </div>
        <div className="share-list__link">
          {translate('链接：')}
          <a
            href={row.address}
            tabIndex={-1}
            draggable={false}
            onClick={event => {
              event.preventDefault();
              onVisit();
            }}
          >
            {row.address}
          </a>
        </div>
      </div>
    </span>
    <span {...gridRoles.cell} className="share-list__code">
      {row.sharePwd ? (
        <>
          {code.isRevealed ? row.sharePwd : '******'}
          <IconButton
            size="small"
            tabIndex={-1}
            icon={code.isRevealed ? 'browse-off' : 'browse'}
            label={code.isRevealed ? translate('隐藏提取码') : translate('显示提取码')}
            onClick={code.onReveal}
          />
        </>
      ) : (
        '-'
      )}
    </span>
    <span {...gridRoles.cell}>{row.viewCount}</span>
    <span {...gridRoles.cell}>{row.downloadCount}</span>
    <span {...gridRoles.cell}>{row.shareTime}</span>
    <span {...gridRoles.cell}>{row.expireTime}</span>
  </div>
);
