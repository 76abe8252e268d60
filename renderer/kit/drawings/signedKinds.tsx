/*
 * Builds pictures for file kinds by laying an icon from lucide-react over the shared sheet or
 * folder. Several kinds share a sheet colour and are told apart by the icon alone.
 */
import {
  AudioLines,
  CaseSensitive,
  ChartNoAxesColumn,
  Clapperboard,
  Hash,
  Layers,
  LibraryBig,
  Link,
  ListChecks,
  type LucideIcon,
  MonitorPlay,
  Network,
  PencilRuler,
  PenLine,
  Pilcrow,
  Presentation,
  Smartphone,
  Sparkles,
  Spline,
  Stamp,
  Table2,
  Tablet,
  Users,
} from 'lucide-react';
import { Folder, Sheet } from './FileSheet';

/**
 * Icons have a view box of 24, so at 10.5 units a stroke of 3 comes out about 1.3 wide, near that
 * of the signs drawn by hand.
 */
const place = { width: 10.5, height: 10.5, stroke: '#fff', strokeWidth: 3 };

/**
 * The x centres the icon on the sheet: 12 - 10.5 / 2 = 6.75. From y 9 it ends at 19.5, above the
 * sheet's lower edge at 22.
 */
const sheet = (colour: string, Sign: LucideIcon) => (
  <Sheet colour={colour}>
    <Sign {...place} x={6.75} y={9} />
  </Sheet>
);

/** The rarer kinds of files, whose signs are icons. */
export const signedKinds = {
  'folder-yelk': (
    <Folder>
      <Users {...place} x={8} y={12} width={8} height={8} />
    </Folder>
  ),
  'online-doc': sheet('document', PenLine),
  'online-sheet': sheet('spreadsheet', Table2),
  'online-slide': sheet('presentation', MonitorPlay),
  'online-pdf': sheet('pdf', PenLine),
  'online-form': sheet('image', ListChecks),
  'online-mindmap': sheet('video', Network),
  'online-smart-doc': sheet('document', Sparkles),
  'online-smart-sheet': sheet('spreadsheet', Sparkles),
  audio: sheet('music', AudioLines),
  font: sheet('text', CaseSensitive),
  link: sheet('image', Link),
  ofd: sheet('pdf', Stamp),
  apk: sheet('spreadsheet', Smartphone),
  ipa: sheet('code', Tablet),
  numbers: sheet('spreadsheet', ChartNoAxesColumn),
  pages: sheet('document', Pilcrow),
  markdown: sheet('code', Hash),
  keynote: sheet('presentation', Presentation),
  sketch: sheet('note', PencilRuler),
  flash: sheet('video', Clapperboard),
  xmind: sheet('pdf', Network),
  ps: sheet('image', Layers),
  ai: sheet('presentation', Spline),
  rar: sheet('archive', LibraryBig),
};
