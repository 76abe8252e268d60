import { useRef, useState } from 'react';
import { translate } from '../../foundation/i18n/i18n';
import { Avatar, IconButton, Menu, type MenuItem } from '../../kit';
import type { ShareDirMember } from '../records';

const mostPictures = 4;

/** Who belongs to the open group, and what can be done about it. */
export function MembersMenu({ members, items }: { members: readonly ShareDirMember[]; items: MenuItem[] }) {
  const [open, setOpen] = useState(false);
  const button = useRef<HTMLButtonElement>(null);
  return (
    <div className="group-members">
      {members.slice(0, mostPictures).map(({ uin, nickname, logo }) => (
        <Avatar key={uin} src={logo || undefined} name={nickname} size={28} />
      ))}
      <IconButton
        ref={button}
        icon="chevron-down"
        label={translate('{{userCount}} 位成员', { userCount: members.length })}
        aria-haspopup="menu"
        aria-expanded={open}
        onClick={() => setOpen(!open)}
      />
      <Menu open={open} anchor={button} items={items} onClose={() => setOpen(false)} />
    </div>
  );
}
