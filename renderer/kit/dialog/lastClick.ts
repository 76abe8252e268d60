const distance = 4;

/** Where a dialog moves in from, as a shift from its place: the side of the last click, at first from below. */
const shift = { x: 0, y: distance };

globalThis.document?.addEventListener(
  'click',
  ({ clientX, clientY, detail }) => {
    const x = clientX - innerWidth / 2;
    const y = clientY - innerHeight / 2;
    const length = Math.hypot(x, y);
    // A key on a button clicks too, but nowhere.
    if (!detail || !length) return;
    shift.x = (distance * x) / length;
    shift.y = (distance * y) / length;
  },
  true,
);

export const shiftFromLastClick = (): string => `${shift.x.toFixed(1)}px ${shift.y.toFixed(1)}px`;
