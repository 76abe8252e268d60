import { Avatar as Base } from '@base-ui/react/avatar';
import { KitIcon } from './icons/KitIcon';
import { joinClasses } from './joinClasses';
import './Avatar.css';

interface AvatarProps {
  src?: string;
  name: string;
  /** Of a member; 0 for no level. */
  membership?: { isSuper: boolean; level: number };
  size?: number;
}

/** A person's picture; until there is one, the first character of the name, or the sign of a person. */
export const Avatar = ({ src, name, membership, size = 32 }: AvatarProps) => (
  <Base.Root
    className={joinClasses(
      'lu-avatar',
      membership && 'lu-avatar--member',
      membership?.isSuper && 'lu-avatar--super',
    )}
    style={{ width: size, height: size }}
    role="img"
    aria-label={name}
  >
    <Base.Image className="lu-avatar__picture" src={src} alt="" />
    <Base.Fallback aria-hidden="true">
      {[...name][0]?.toUpperCase() ?? <KitIcon id="user" size={size / 2} />}
    </Base.Fallback>
    {membership?.level ? (
      <span className="lu-avatar__level" aria-hidden="true">
        {membership.level}
      </span>
    ) : null}
  </Base.Root>
);
