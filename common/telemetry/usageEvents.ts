const tabs = [
  ...['recent', 'time', 'note', 'sharedir', 'safebox', 'share', 'recycle'],
  ...['disk', 'doc', 'photo', 'video', 'audio'],
] as const;

/** What the client counts of its use: screens that were shown, and what was done there. */
export const usageEvents = [
  ...tabs.flatMap(tab => [`web-${tab}_tab-show`, `web-${tab}_tab-click`] as const),
  'harbel-launch-event',
  'login-success-click',
  'login-fail-click',
  'upload-entrance-click',
  'upload-folder-click',
  'upload-drag-click',
  'upload-success-click',
  'upload-fail-click',
  'down-success-click',
  'down-fail-click',
  'web-share_panel-show',
  'web-share_web-create',
  'share_web-manage-clk',
  'harbel_share_download_event',
  'applet-unzip-click',
  'search-entrance-click',
  'search-homepage-show',
  'search-homepage-click',
  'search-result-show',
  'search-result-click',
  'file-manage-click',
  'file-multiselect-click',
  'create-success-click',
  'file-preview-clk',
  'vip-entry-click',
  'expand_tips-show',
  'harbel-vip_paypage-click',
  'harbel-vip_upgrade_pop-show',
  'harbel-vip_upgrade_pop-click',
  'pay_success-event',
  'high-speed-clk',
  'client-setting-show',
  'save-progress-clk',
] as const;

export type UsageEventName = (typeof usageEvents)[number];

/** Of a caller, besides what every beacon carries. All but the last are words of the client itself. */
export interface UsageDetails {
  function?: string;
  location?: string;
  position?: string;
  is_vip?: string | number | boolean;
  aid?: string;
}

const word = /^[\w.-]{0,64}$/;
const queryFields: Record<string, RegExp> = {
  attaid: /^[\da-z]{11}$/,
  uin: word,
  event_begin_time: /^\d{4}-\d\d-\d\d \d\d:\d\d:\d\d$/,
  token: word,
  event_id: word,
  app_version: word,
  openid: word,
};
const records: Record<string, string[]> = {
  common_ext: [
    ...['user_mac', 'uin_type', 'appid', 'version'],
    ...['function', 'location', 'position', 'is_vip', 'aid'],
  ],
  event_ext: ['openid'],
};

/** What is wrong with a beacon's fields, those of its two records among them. */
export function usageFaults(query: Record<string, unknown>): string[] {
  const name = String(query.event_id);
  const isKnown = usageEvents.includes(name as UsageEventName);
  return [
    ...(isKnown ? [] : [`unknown event ${name}`]),
    ...Object.entries(query).flatMap(([field, value]) => {
      const known = records[field];
      if (!known) return queryFields[field]?.test(String(value)) ? [] : [`wrong ${field}`];
      if (typeof value !== 'object' || !value) return [`wrong ${field}`];
      return Object.entries(value)
        .filter(([inner, text]) => !known.includes(inner) || !word.test(String(text)))
        .map(([inner]) => `wrong ${field}.${inner}`);
    }),
  ];
}
