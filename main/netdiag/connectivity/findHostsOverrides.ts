import { isWithinDomain } from '../../../common/hosts';

/** The lines of a hosts file that say where the service is. */
export function findHostsOverrides(text: string, target: string, domain: string): string[] {
  return text
    .split('\n')
    .map(line => line.replace(/#.*/, '').trim())
    .filter(line => {
      const [, ...names] = line.toLowerCase().split(/\s+/);
      return names.some(name => name === target || isWithinDomain(name, domain));
    });
}
