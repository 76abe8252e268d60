import { useEffect, useEffectEvent, useRef } from 'react';
import { useLocation, useNavigate, useNavigationType } from 'react-router';

/** Back leads from an album to all of them, and Forward into it again. `groupId` is null while none is open. */
export function useAlbumHistory(groupId: number | null, onRestore: (groupId: number | null) => void): void {
  const { key, pathname, state } = useLocation();
  const navigate = useNavigate();
  const isReturn = useNavigationType() === 'POP';
  const noted: number | null = state?.album ?? null;
  // The page always begins with none.
  const hasBegun = useRef(false);

  const restore = useEffectEvent(() => {
    if (hasBegun.current && isReturn && noted !== groupId) onRestore(noted);
  });
  useEffect(() => restore(), [key]);
  const note = useEffectEvent(() => {
    if (noted !== groupId) void navigate(pathname, { replace: !hasBegun.current, state: { album: groupId } });
    hasBegun.current = true;
  });
  useEffect(() => note(), [groupId]);
}
