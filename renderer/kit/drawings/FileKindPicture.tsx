/*
 * Looks up a drawing by the kind of file and puts it into a square frame. The drawings come from
 * one table, which joins the signs drawn here with those built from icons. The type of the kinds
 * and the list of them are both derived from that table, so an entry added to it reaches all
 * three. Each drawing is laid out in a box of 24 by 24 units and merely scaled: at the default
 * size of 36 a pen of 1.6 units becomes 2.4 pixels wide.
 */
import { Drawing } from './Drawing';
import { Folder, Sheet } from './FileSheet';
import { signedKinds } from './signedKinds';

/** A sign drawn with a white pen. */
const Line = ({ d }: { d: string }) => (
  <path fill="none" stroke="#fff" strokeWidth={1.6} strokeLinecap="round" strokeLinejoin="round" d={d} />
);

/**
 * One element used twice, alone and as the front sheet of 'multi-doc'. There it is moved by -1.5
 * and 1, from x 4–20 to 2.5–18.5, so that the paler sheet behind shows at the top and right.
 */
const documentSheet = (
  <Sheet colour="document">
    <Line d="M7.8 11.5h8.4M7.8 14.7h8.4M7.8 17.9h4.6" />
  </Sheet>
);

/**
 * Made once when the module loads and shared by every picture, so nothing in here may depend on
 * the size or on a single instance. The colour of a sheet is the end of a style variable's name:
 * 'archive' reads --vd-kind-archive, which the style sheets have to define. The signed kinds come
 * last and would win if a key stood in both tables.
 */
const kinds = {
  folder: <Folder />,
  'folder-inbox': (
    <Folder>
      <Line d="M12 13.2v3.8M10.2 15.3l1.8 1.8 1.8-1.8" />
    </Folder>
  ),
  'folder-shared': (
    <Folder>
      <g fill="#fff">
        <circle cx={12} cy={14} r={1.4} />
        <path d="M9.2 18a2.8 2.3 0 0 1 5.6 0z" />
      </g>
    </Folder>
  ),
  document: documentSheet,
  spreadsheet: (
    <Sheet colour="spreadsheet">
      <g fill="#fff">
        <rect x={7} y={10.6} width={4.5} height={3.5} rx={0.8} />
        <rect x={12.5} y={10.6} width={4.5} height={3.5} rx={0.8} />
        <rect x={7} y={15.1} width={4.5} height={3.5} rx={0.8} />
        <rect x={12.5} y={15.1} width={4.5} height={3.5} rx={0.8} opacity={0.6} />
      </g>
    </Sheet>
  ),
  presentation: (
    <Sheet colour="presentation">
      <path fill="#fff" d="M11.3 10.7v4h4a4.2 4.2 0 1 1-4-4z" />
      <path fill="#fff" opacity={0.65} d="M12.7 9.2a4.2 4.2 0 0 1 4.1 4.1h-4.1z" />
    </Sheet>
  ),
  pdf: (
    <Sheet colour="pdf">
      <g fill="none" stroke="#fff" strokeWidth={1.25} strokeLinejoin="round" strokeLinecap="round">
        <path d="M6.6 17.6v-4.9h1.2a1.35 1.35 0 0 1 0 2.7H6.6M10.8 12.7v4.9h.8a2 2.45 0 0 0 0-4.9zM15.5 17.6v-4.9h2.1M15.5 15.2h1.7" />
      </g>
    </Sheet>
  ),
  image: (
    <Sheet colour="image">
      <g fill="#fff">
        <circle cx={14.9} cy={10.6} r={1.5} />
        <path d="M6.6 18.3c-.5 0-.8-.6-.5-1l3.1-4.7c.3-.4.9-.4 1.2 0l2.1 3.1.9-1.1c.3-.4.9-.4 1.2 0l2.9 2.7c.4.4.1 1-.4 1z" />
      </g>
    </Sheet>
  ),
  video: (
    <Sheet colour="video">
      <path
        fill="#fff"
        d="M9.5 11.7c0-.8.9-1.3 1.6-.9l4.5 2.8c.7.4.7 1.4 0 1.8l-4.5 2.8c-.7.4-1.6-.1-1.6-.9z"
      />
    </Sheet>
  ),
  music: (
    <Sheet colour="music">
      <Line d="M11.4 16.7v-6.4c2 .2 3.5 1.2 3.9 3" />
      <circle fill="#fff" cx={9.7} cy={16.8} r={2.3} />
    </Sheet>
  ),
  zip: (
    <Sheet colour="archive">
      <g fill="#fff">
        <rect x={9.6} y={3.6} width={2.4} height={1.5} rx={0.4} />
        <rect x={12} y={5.6} width={2.4} height={1.5} rx={0.4} />
        <rect x={9.6} y={7.6} width={2.4} height={1.5} rx={0.4} />
        <rect x={12} y={9.6} width={2.4} height={1.5} rx={0.4} />
        <path
          fillRule="evenodd"
          d="M10.7 12.4h2.6a1 1 0 0 1 1 .9l.4 4a1.6 1.6 0 0 1-1.6 1.8h-2.2a1.6 1.6 0 0 1-1.6-1.8l.4-4a1 1 0 0 1 1-.9zM11 15.6v1.7h2v-1.7z"
        />
      </g>
    </Sheet>
  ),
  html: (
    <Sheet colour="code">
      <Line d="M9.8 11.6 7 14.6l2.8 3M14.2 11.6l2.8 3-2.8 3" />
    </Sheet>
  ),
  txt: (
    <Sheet colour="text">
      <Line d="M8.2 11.6h7.6M12 11.6v6.4" />
    </Sheet>
  ),
  note: (
    <Sheet colour="note">
      <Line d="M7.8 18.2h8.4" />
      <path
        fill="#fff"
        d="m8.3 13.6 4.4-4.4a1 1 0 0 1 1.4 0l.9.9a1 1 0 0 1 0 1.4l-4.4 4.4-2.5.5a.3.3 0 0 1-.4-.4z"
      />
    </Sheet>
  ),
  unknown: (
    <Sheet colour="unknown">
      <g fill="#fff">
        <circle cx={8.4} cy={14.6} r={1.1} />
        <circle cx={12} cy={14.6} r={1.1} />
        <circle cx={15.6} cy={14.6} r={1.1} />
      </g>
    </Sheet>
  ),
  'multi-doc': (
    <>
      <path
        fill="var(--vd-kind-document)"
        opacity={0.5}
        d="M9.5 1.5h5.5A6.5 6.5 0 0 1 21.5 8v9a3 3 0 0 1-3 3h-9z"
      />
      <g transform="translate(-1.5 1)">{documentSheet}</g>
    </>
  ),
  ...signedKinds,
};

/**
 * Taken from the keys, so asking for a kind without a picture fails to compile.
 */
export type PictureKind = keyof typeof kinds;
/**
 * Object.keys is typed as plain strings, hence the cast. The order is that of the table, with the
 * signed kinds at the end.
 */
export const pictureKinds = Object.keys(kinds) as PictureKind[];

/** The picture of a kind of file, in a square of the given size. */
export const FileKindPicture = ({ kind, size = 36 }: { kind: PictureKind; size?: number }) => (
  <Drawing viewBox="0 0 24 24" width={size} height={size}>
    {kinds[kind]}
  </Drawing>
);
