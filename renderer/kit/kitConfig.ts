import { createContext, useContext } from 'react';
import { type Fields, isPlainRecord } from '../../common/isRecord';

/** An element, or a selector that finds it. */
export type AttachTarget = Element | string;

export interface KitConfig {
  /** Every class name of the kit begins with it and a dash. */
  classPrefix: 'lu';
  animation: { include: string[]; exclude: string[] };
  /** Where controls put what they draw outside the page's layout: one place, or one by control name. */
  attach?: AttachTarget | Partial<Record<string, AttachTarget>>;
  dialog: { closeOnEscKeydown: boolean; closeOnOverlayClick: boolean };
}

type Overrides<Value> = Value extends unknown[] | Element | string | boolean
  ? Value
  : { [Field in keyof Value]?: Overrides<Value[Field]> };

let stored: KitConfig = {
  classPrefix: 'lu',
  animation: { include: ['ripple', 'expand', 'fade'], exclude: [] },
  dialog: { closeOnEscKeydown: true, closeOnOverlayClick: true },
};

function merge(base: unknown, over: unknown): unknown {
  if (Array.isArray(over)) return [...over];
  if (!isPlainRecord(over)) return over;
  const merged: Fields = isPlainRecord(base) ? { ...base } : {};
  for (const [field, value] of Object.entries(over)) merged[field] = merge(merged[field], value);
  return merged;
}

/** The page's configuration with the overrides laid over a copy of it. Lists are replaced whole. */
export const getGlobalConfig = (overrides: Overrides<KitConfig> = {}): KitConfig =>
  merge(merge({}, stored), overrides) as KitConfig;

export function setGlobalConfig(config: KitConfig): void {
  stored = config;
}

const TreeConfig = createContext<KitConfig | null>(null);

/** Gives the controls below it a configuration of their own. */
export const KitConfigProvider = TreeConfig.Provider;

export const useKitConfig = (): KitConfig => useContext(TreeConfig) ?? stored;

/** Where a control draws: its own place, the one configured for its name, the configured one, the body. */
export function attachTargetOf(name: string, own?: AttachTarget): Element | null {
  const { attach } = stored;
  const configured = isPlainRecord(attach) ? (attach as Partial<Record<string, AttachTarget>>)[name] : attach;
  const target = own ?? configured ?? 'body';
  return typeof target === 'string' ? document.querySelector(target) : (target as Element);
}
