/*
 * Shows the news dialog in each of its forms by fixing what the news service reports. `Sample`
 * puts two stores in place of the service, one for which news is shown and one for the update, and
 * renders the real `News` on top. Each export differs only in the values it lays over `OFFERED` or
 * in the announcement it passes.
 */
import { useState } from 'react';
import type { Announcement } from '../../bridge/app/announcements';
import type { UpdateState } from '../../bridge/app/updates';
import { createStore } from '../store';
import { News, useNews } from '../studio/news';
import type { ShownNews } from '../studio/news/chooseNews';
import type { NewsState } from '../studio/news/createNews';
import type { UpdatesState } from '../studio/news/update/createUpdates';
import { StudioRuntimeProvider } from '../studio/runtime';
import { createSampleRuntime } from './sampleStudio';

/**
 * The base for every update sample. Overrides are spread over it one level deep, so a given
 * `progress` or `info` replaces the whole value.
 */
const OFFERED: UpdateState = {
  phase: 'available',
  simulation: false,
  checked: true,
  initialized: true,
  dismissedForSession: false,
  installDeferred: false,
  popupShown: true,
  downloadStarted: false,
  progress: null,
  error: null,
  disabledReason: '',
  currentVersion: '1.0.0',
  channel: 'stable',
  mandatory: false,
  policyMessage: null,
  noticeUrl: null,
  compatibility: null,
  info: { version: '1.1.0', releaseNotes: '', releaseDate: '' },
};

type SampleProps = { shown: ShownNews['name']; update?: Partial<UpdateState>; announcement?: Announcement };

const Sample = ({ shown, update, announcement }: SampleProps) => {
  // The initialiser form of `useState` builds the runtime once for each mount. Props that change
  // later do not reach the stores.
  const [runtime] = useState(() =>
    createSampleRuntime({}, (standIn) =>
      standIn(useNews, {
        store: createStore<NewsState>({ shown: { name: shown, isAsked: false }, announcement }),
        updates: createStore<UpdatesState>({ update: { ...OFFERED, ...update }, isRequested: true, refusal: '' }),
      }),
    ),
  );
  return (
    <StudioRuntimeProvider runtime={runtime}>
      <News />
    </StudioRuntimeProvider>
  );
};

/**
 * The numbers of the download agree with each other: 48 of 120 MB is 40 percent, and the other 72
 * MB take about 14 seconds at 5 MB a second.
 */
const MB = 1024 * 1024;
export const Update = () => <Sample shown="update" />;
export const Downloading = () => (
  <Sample
    shown="update"
    update={{
      phase: 'downloading',
      progress: { percent: 40, transferred: 48 * MB, total: 120 * MB, bytesPerSecond: 5 * MB },
    }}
  />
);
/**
 * The minimum of 1.1.0 lies above the `currentVersion` of 1.0.0 in `OFFERED`.
 */
const compatibility = {
  userServerVersion: '',
  mediaServerVersion: '',
  frontEnds: { desktop: { minSupported: '1.1.0' } },
};
/**
 * No update is on offer here and `mandatory` stays false, so only the minimum version in
 * `compatibility` speaks for an update.
 */
export const Required = () => <Sample shown="update" update={{ phase: 'none', info: null, compatibility }} />;
export const WhatsNew = () => <Sample shown="notes" />;
export const Message = () => (
  <Sample
    shown="announcement"
    announcement={{
      id: 'a1',
      title: 'A quiet Sunday',
      imageUrl: null,
      buttonLabel: 'Read more',
      buttonUrl: 'https://varnelo.example/',
      body: 'On Sunday from 3 to 4 a.m. (UTC) we maintain our servers.\n\nRunning broadcasts are not affected.',
    }}
  />
);
