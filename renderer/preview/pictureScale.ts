const smallest = 0.25;
const largest = 4;
const buttonStep = 0.25;
const wheelStep = 0.1;

const held = (scale: number) => Math.min(largest, Math.max(smallest, scale));

export const scaleAfterButton = (scale: number, direction: 1 | -1) => held(scale + direction * buttonStep);

/** Down makes the picture smaller. */
export const scaleAfterWheel = (scale: number, deltaY: number) =>
  held(Math.round((scale + (deltaY > 0 ? -wheelStep : wheelStep)) / wheelStep) / 10);
