import { useEffect, useEffectEvent, useRef, useState } from 'react';
import type { TransferTaskSnapshot } from '../../../../common/transferTask';
import { type Looks, lookAgain } from './looks';
import { measureSpeeds } from './measureSpeeds';
import type { TransferSpeedSample } from './records';

type Tasks = readonly TransferTaskSnapshot[];

/** In milliseconds. */
const interval = 1000;

const isStill = ({ byTask }: TransferSpeedSample) => !byTask.size;

/** The speeds once a second: people can't read them any faster. */
export function useTransferSpeedSampler(
  uploads: Tasks,
  downloads: Tasks,
  offline: Tasks,
): TransferSpeedSample {
  const [sample, setSample] = useState(() => measureSpeeds([uploads, downloads, offline], new Map()));
  const looks = useRef<Looks>(new Map());
  const look = useEffectEvent(() => {
    const lists = [uploads, downloads, offline];
    looks.current = lookAgain(lists, looks.current);
    const next = measureSpeeds(lists, looks.current);
    setSample(last => (isStill(last) && isStill(next) ? last : next));
  });
  useEffect(() => {
    const timer = setInterval(look, interval);
    return () => clearInterval(timer);
  }, []);
  return sample;
}
