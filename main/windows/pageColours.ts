import type { Theme } from '../../common/settings';

/** The pages' own colours, for what is seen before a page is painted. */
export const pageColours: Record<Theme, { frame: string; text: string; accent: string }> = {
  light: { frame: '#deeae6', text: '#152221', accent: '#0f5855' },
  dark: { frame: '#091110', text: '#e2eae8', accent: '#6bc3bd' },
};
