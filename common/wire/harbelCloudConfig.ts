import { change, command, commandsOf, type Empty } from './command';

/** Small settings that follow the account to every machine. */
export const harbelCloudConfig = commandsOf('harbelCloudConfig', {
  CloudConfigGet: command<{ item: { key: string }[] }, { item: ConfigItem[] }>(207001),
  CloudConfigSet: change<{ item: ConfigItem[] }, Empty>(207002),
});

export interface ConfigItem {
  key: string;
  value: string;
}
