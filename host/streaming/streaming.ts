import type { AccountSession } from '../auth/accountSession';
import type { ServerUrls } from '../config/serverUrls';
import type { HostLog } from '../hostLog/hostLog';
import type { Shared } from '../shared';
import type { MainWindow } from '../windows/mainWindow';
import type { FfmpegParts, FfmpegStreaming } from './ffmpegStreaming';
import { createOnAirMemory, type OnAirKeeper } from './onAirMemory';
import { createPublisherSignaling } from './publisherSignaling';
import { registerRtmpInputHandlers } from './rtmpInputHandlers';
import { createSessionManager } from './sessionManager';
import { watchSleep } from './sleepWatch';
import { createStartLock } from './startLock';
import { registerStreamHandlers } from './streamHandlers';
import { createStreamShutdown } from './streamShutdown';

type Given = Pick<Shared, 'bridge' | 'clients'> & {
  urls: Pick<ServerUrls, 'SERVER_COMPAT_APP_VERSION'>;
  account: Pick<AccountSession, 'tokenFromPayload' | 'signedInId'>;
  mainWindow: Pick<MainWindow, 'isPage' | 'push' | 'onPageGone' | 'onPageNavigated'>;
  powerSave: { start: () => void; stop: () => void };
  onAirKeeper?: OnAirKeeper;
  /** How long the computer has slept since it was started, where this is known. */
  sleptMs?: () => number;
  /** Opens the streaming by FFmpeg, where programs can be started. */
  openFfmpeg: (parts: FfmpegParts) => Pick<FfmpegStreaming, 'stop' | 'stopFrameClock'>;
  log: Pick<HostLog, 'info' | 'warn' | 'error'>;
};

/** The host's part of a broadcast. The page sends the media, and the host makes all requests to the service. */
export const createStreaming = (given: Given) => {
  const { bridge, clients, urls, account, mainWindow, powerSave, log } = given;
  const { tokenFromPayload, signedInId } = account;
  const sessionManager = createSessionManager({ clients, log });
  const publisherSignaling = createPublisherSignaling({
    fetchImpl: fetch,
    getMediaApiBaseUrl: clients.mediaApiBaseUrl,
    appVersion: urls.SERVER_COMPAT_APP_VERSION,
  });
  const lock = createStartLock(powerSave);
  const shutdown = createStreamShutdown({ sessionManager, lock, currentToken: () => tokenFromPayload({}), log });
  const onAir = createOnAirMemory({ signedInId, keeper: given.onAirKeeper });
  const ffmpeg = given.openFfmpeg({
    sessionManager,
    lock,
    shutdown,
    tokenFromPayload,
    onPageSilent: () => pageLost('heartbeat-lost'),
  });
  const pageLost = (reason: string) => {
    shutdown.handleRendererGone(reason);
    ffmpeg.stop();
  };
  registerStreamHandlers({
    bridge,
    sessionManager,
    publisherSignaling,
    lock,
    shutdown,
    onAir,
    ffmpeg,
    tokenFromPayload,
    log,
    isOwnPage: mainWindow.isPage,
  });
  registerRtmpInputHandlers({
    bridge,
    sessionManager,
    shutdown,
    tokenFromPayload,
    signedInId,
    isOwnPage: mainWindow.isPage,
  });
  mainWindow.onPageGone((reason) => {
    onAir.pageGone();
    pageLost(reason);
  });
  if (given.sleptMs)
    watchSleep(given.sleptMs, (ms) => {
      log.info('stream', `the computer has slept for ${Math.round(ms / 1000)} s`);
      if (onAir.isHeld()) onAir.slept(ms);
      mainWindow.push(bridge.eventChannel('stream', 'onSlept'), ms);
    });
  // A stream that depends on a page's data ends with that page.
  mainWindow.onPageNavigated(ffmpeg.stop);
  return {
    releases: { powerSaveBlocker: powerSave.stop, frameClock: ffmpeg.stopFrameClock },
    cleanup: () => Promise.all([shutdown.shutdownForQuit(), ffmpeg.stop()]),
    shutdownForSignOut: (token: string) => Promise.all([shutdown.shutdownForSignOut(token), ffmpeg.stop()]),
    /** True when a page that loads now would take over a broadcast. */
    isOnAir: onAir.isHeld,
  };
};
