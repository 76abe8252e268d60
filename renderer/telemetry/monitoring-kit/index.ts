export type { KitConfig } from './core/KitConfig';
export { KrellogRenderer } from './krellog/KrellogRenderer';
export { OxwellWebClient } from './oxwell/OxwellWebClient';
