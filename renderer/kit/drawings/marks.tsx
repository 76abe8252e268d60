/*
 * Holds the small signs of the client and of its sign-in providers, together with the wheel for
 * transfers. Each is a component without state that hands fixed paths to the shared frame, where
 * the size only scales them. The icon of the installed client repeats the paths of the plain sign
 * in fixed colours: enlarged by 1.583 its box of 24 becomes 38, which leaves 13 on either side of
 * 64, so a new shape has to be entered in both. The wheel is one half disc drawn three times,
 * turned by 120 degrees from one to the next.
 */
import { Drawing } from './Drawing';

/** The sign of the client: two piers and a boat between them. */
export const Mark = ({ size = 24 }: { size?: number }) => (
  <Drawing viewBox="0 0 24 24" width={size} height={size}>
    <path
      fill="var(--vd-accent)"
      d="M2 4.25a2.25 2.25 0 0 1 4.5 0v15.5a2.25 2.25 0 0 1-4.5 0zM17.5 4.25a2.25 2.25 0 0 1 4.5 0v15.5a2.25 2.25 0 0 1-4.5 0z"
    />
    <path fill="var(--vd-lamp)" d="M7.5 9.75h9a4.5 4.5 0 0 1-9 0z" />
  </Drawing>
);

/** The icon of the installed client. */
export const AppIcon = ({ size = 64, label }: { size?: number; label?: string }) => (
  <Drawing viewBox="0 0 64 64" width={size} height={size} label={label}>
    <rect width={64} height={64} rx={15} fill="#0F5552" />
    <g transform="translate(13 13) scale(1.583)">
      <path
        fill="#fff"
        d="M2 4.25a2.25 2.25 0 0 1 4.5 0v15.5a2.25 2.25 0 0 1-4.5 0zM17.5 4.25a2.25 2.25 0 0 1 4.5 0v15.5a2.25 2.25 0 0 1-4.5 0z"
      />
      <path fill="#F2AE45" d="M7.5 9.75h9a4.5 4.5 0 0 1-9 0z" />
    </g>
  </Drawing>
);

/** The name of the client as a drawing. */
export const WordMark = () => (
  <Drawing viewBox="0 0 80 34" width={80} height={34} label="Harbel">
    <g transform="translate(0 -1.7) scale(1.1)">
      <path
        fill="var(--vd-accent)"
        d="M1 9.7a1.6 1.6 0 0 1 3.2 0v14.7a1.6 1.6 0 0 1-3.2 0zM13 9.7a1.6 1.6 0 0 1 3.2 0v14.7a1.6 1.6 0 0 1-3.2 0z"
      />
      <path fill="var(--vd-lamp)" d="M5 14.8h7.2a3.6 3.6 0 0 1-7.2 0z" />
      <g fill="none" stroke="var(--vd-text)" strokeWidth={2.3}>
        <circle cx={25} cy={20.5} r={4.35} />
        <path d="M29.35 15v11" />
        <path d="M34.9 15v11M34.9 20.6c0-2.9 1.6-4.5 4.6-4.5" />
        <path d="M43.2 8.2V26" />
        <circle cx={47.55} cy={20.5} r={4.35} />
        <path d="M56.4 20.9h8.6a4.3 4.35 0 1 0-1.35 2.8" />
        <path d="M69.6 8.2V26" />
      </g>
    </g>
  </Drawing>
);

/**
 * Shared by both provider signs, so that a caller can treat them alike. With `plain`, the
 * provider's fixed colour gives way to currentColor, which is the text colour inherited where the
 * sign stands, so the sign follows it when that changes. The size is the side of a square in
 * pixels; the view box stays 24 by 24, and the strokes grow and shrink with it.
 */
interface ProviderMarkProps {
  size?: number;
  /** In the colour of the text beside it. */
  plain?: boolean;
}

/** The sign of the sign-in provider Tolvo. */
export const TolvoMark = ({ size = 20, plain = false }: ProviderMarkProps) => (
  <Drawing viewBox="0 0 24 24" width={size} height={size}>
    <path
      fill={plain ? 'currentColor' : '#4A5FA8'}
      d="M3 8a5 5 0 0 1 5-5h8a5 5 0 0 1 5 5v6a5 5 0 0 1-5 5h-3l-4 3v-3H8a5 5 0 0 1-5-5z"
    />
    <path fill="none" stroke="#fff" strokeWidth={2} strokeLinecap="round" d="M8.5 8.5h7M12 8.5v6" />
  </Drawing>
);

/** The sign of the sign-in provider Yelk. */
export const YelkMark = ({ size = 20, plain = false }: ProviderMarkProps) => (
  <Drawing viewBox="0 0 24 24" width={size} height={size}>
    <path
      fill="none"
      stroke={plain ? 'currentColor' : '#9A5435'}
      strokeWidth={2.4}
      strokeLinecap="round"
      strokeLinejoin="round"
      d="M12 21v-7M12 14c-4 0-6-2-6-6V3M12 14c4 0 6-2 6-6V3M6 7H3M18 7h3"
    />
  </Drawing>
);

/** The wheel that turns while files move. That of members has a lamp on it. */
export const TransferWheel = ({ size = 60, member = false }: { size?: number; member?: boolean }) => (
  <Drawing viewBox="0 0 60 60" width={size} height={size}>
    <circle cx={30} cy={30} r={30} fill="var(--vd-accent-soft)" />
    <path
      fill={member ? 'var(--vd-lamp)' : 'var(--vd-accent)'}
      transform="rotate(20 30 30)"
      d="M30 27.5a10.5 10.5 0 0 1 0-21z"
    />
    <path fill="var(--vd-accent)" transform="rotate(140 30 30)" d="M30 27.5a10.5 10.5 0 0 1 0-21z" />
    <path fill="var(--vd-accent)" transform="rotate(260 30 30)" d="M30 27.5a10.5 10.5 0 0 1 0-21z" />
    <circle cx={30} cy={30} r={3.5} fill="var(--vd-accent)" />
  </Drawing>
);
