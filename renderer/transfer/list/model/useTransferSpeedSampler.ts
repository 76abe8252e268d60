import { useEffect, useEffectEvent, useRef, useState } from 'react';
import type { TransferTaskSnapshot } from '../../../../common/transferTask';
import { aggregateTransferSpeeds } from './aggregateTransferSpeeds';
import { estimateFolderEta, type FolderHistory } from './estimateFolderEta';
import type { TransferSpeedSample } from './records';
import { followStalls, type Stalls, stalledIds } from './stalls';

type Tasks = readonly TransferTaskSnapshot[];

/** In milliseconds. */
const interval = 1000;

const isStill = ({ byTask, dirEtaSec }: TransferSpeedSample) => !byTask.size && !dirEtaSec;

/** The speeds once a second: people can't read them any faster. */
export function useTransferSpeedSampler(
  uploads: Tasks,
  downloads: Tasks,
  offline: Tasks,
): TransferSpeedSample {
  const [sample, setSample] = useState(() =>
    aggregateTransferSpeeds([uploads, downloads, offline], new Set()),
  );
  const stalls = useRef<Stalls>(new Map());
  const history = useRef<FolderHistory>({ value: new Map(), ema: new Map() });
  const look = useEffectEvent(() => {
    const lists = [uploads, downloads, offline];
    stalls.current = followStalls(downloads, stalls.current);
    const estimate = estimateFolderEta(lists, history.current);
    history.current = estimate;
    const next: TransferSpeedSample = aggregateTransferSpeeds(lists, stalledIds(stalls.current));
    if (estimate.eta.size) next.dirEtaSec = estimate.eta;
    setSample(last => (isStill(last) && isStill(next) ? last : next));
  });
  useEffect(() => {
    const timer = setInterval(look, interval);
    return () => clearInterval(timer);
  }, []);
  return sample;
}
