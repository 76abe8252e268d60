import { useEffect, useState } from 'react';

/** What the service switches on in installed clients. */
export interface ClientConfig {
  isBeta: boolean;
  surveyShow: boolean;
  surveyUrl?: string;
  feedbackShow: boolean;
  feedbackUrl?: string;
  /** The accounts that may see the developer options. */
  devList: string[];
}

const textOf = (value: unknown) => (typeof value === 'string' && value ? value : undefined);

/** Whatever is missing or strange in the document counts as switched off. */
export function parseClientConfig(document: unknown): ClientConfig {
  const fields = Object(document) as Record<string, unknown>;
  const list = textOf(fields.dev_list)?.split(',') ?? [];
  return {
    isBeta: fields.is_beta === true,
    surveyShow: fields.survey_show === true,
    surveyUrl: textOf(fields.survey_url),
    feedbackShow: fields.feedback_show === true,
    feedbackUrl: textOf(fields.feedback_url),
    devList: list.map(entry => entry.trim()).filter(Boolean),
  };
}

async function fetchClientConfig(address: string): Promise<ClientConfig | undefined> {
  try {
    const response = await fetch(address, { cache: 'no-store' });
    return response.ok ? parseClientConfig(await response.json()) : undefined;
  } catch {
    return undefined;
  }
}

/** Read once; until then, and when it can't be read, everything is off. */
export function useClientConfig(address: string): ClientConfig {
  const [config, setConfig] = useState(() => parseClientConfig(undefined));
  useEffect(() => {
    let isGone = false;
    void fetchClientConfig(address).then(fetched => {
      if (fetched && !isGone) setConfig(fetched);
    });
    return () => {
      isGone = true;
    };
  }, [address]);
  return config;
}
