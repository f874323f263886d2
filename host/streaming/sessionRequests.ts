/**
 * Builds the requests to the media API from a page's data. If something is missing, an error is thrown before anything
 * is sent.
 */

import type { BroadcastSetup, NamedStream, Signed } from '../../bridge/broadcast/broadcastSetup';
import type { OwnerIngestRequest } from '../../bridge/broadcast/stream';
import { firstText, isRecord, textOf } from '../../bridge/reading';
import { buildSelectedDestinationsForMedia } from '../platforms/mediaDestinations';

const LONGEST_TITLE = 100;

type Setup = Omit<BroadcastSetup, 'quality'> & { quality?: { resolution?: string } };

export const listOf = <Item>(given: readonly Item[] | undefined): readonly Item[] =>
  Array.isArray(given) ? given : [];

export const requiredToken = ({ userToken, token }: Signed): string => {
  const found = firstText(userToken, token);
  if (!found) throw new Error('User token is missing. Please sign in again.');
  return found;
};

export const streamIdOf = ({ streamId, veroStreamId, mediaSessionId }: NamedStream): string =>
  firstText(streamId, veroStreamId, mediaSessionId).trim();

export const streamKeysOf = ({ destinations }: Setup): string[] =>
  listOf(destinations).map((destination) => textOf(destination?.streamKey).trim());

export const enabledDestinations = ({ destinations }: Setup) =>
  listOf(destinations).filter((destination) => destination?.enabled !== false);

const resolveLandscapeFromQualityOrCanvas = ({ quality }: Setup): boolean => {
  const [width = Number.NaN, height = Number.NaN] = textOf(quality?.resolution).split('x').map(Number);
  return !(width < height);
};

export const titleAndOrientation = (setup: Setup) => ({
  title: textOf(setup.streamTitle ?? setup.title).slice(0, LONGEST_TITLE),
  isLandscape: setup.isLandscape ?? resolveLandscapeFromQualityOrCanvas(setup),
});

export type SessionRequest = Setup & { studioSystem?: string };

export const sessionBody = (request: SessionRequest) => {
  const enabled = enabledDestinations(request);
  if (enabled.length === 0) throw new Error('Please select at least one destination to start streaming.');
  const selectedDestinations = buildSelectedDestinationsForMedia(enabled);
  if (selectedDestinations.length === 0) throw new Error('No valid selected destinations were found.');
  return {
    selectedDestinations,
    ...titleAndOrientation(request),
    studioSystem: request.studioSystem === 'varbinar' ? 'varbinar' : 'varnelo',
  };
};
export type SessionBody = ReturnType<typeof sessionBody>;

export const ownerIngestBody = (request: OwnerIngestRequest) => {
  const { quality } = request;
  const source = firstText(request.sourceType, request.ownerSourceType, request.screenShare && 'screen');
  return {
    ...sessionBody(request),
    ...(request.isRecovery === true && { isRecovery: true }),
    sourceType: source.toLowerCase() === 'screen' ? 'screen' : 'camera',
    ...(isRecord(quality) && {
      quality: {
        resolution: quality.resolution,
        fps: quality.fps,
        videoBitrate: quality.videoBitrate,
        audioBitrate: quality.audioBitrate,
        audioEnabled: quality.audioEnabled !== false,
      },
    }),
  };
};
