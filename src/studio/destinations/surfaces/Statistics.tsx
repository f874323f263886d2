/*
 * Shows the audience figures, a bar chart and the share of each destination. The outer component
 * collects the numbers from the store and holds a clock; the inner one gets them all as props, has
 * them summarized by `summarizeAudience`, and only formats the result. While the broadcast is
 * running the clock ticks, so the summary is computed again even if no new report arrives.
 * Afterwards the clock stands still and the wording changes to that of a finished broadcast.
 */
import { useState } from 'react';
import { Bars, Figures, PageSection, Progress, SurfacePage, useTicks } from '../../../ui';
import { useStudio } from '../../runtime';
import { type AudienceInput, summarizeAudience } from '../audienceSummary';

/**
 * The time between two clock updates, and so the longest that time-based figures lag behind during
 * a quiet broadcast.
 */
const RENEW_EVERY_MS = 5000;
/**
 * Height of the tallest bar; the others are scaled against it.
 */
const HIGHEST_PX = 188;

/**
 * An undefined locale means that the hours and minutes follow the user's own settings.
 */
const clockTime = (at: number): string =>
  new Date(at).toLocaleTimeString(undefined, { hour: '2-digit', minute: '2-digit' });

/** Without any report, the figures are unknown rather than 0. */
const isCounted = ({ viewCount, samples, chatMessagesTotal, reactionCount }: AudienceInput): boolean =>
  Object.keys(viewCount).length + samples.length + chatMessagesTotal + reactionCount > 0;

/**
 * Takes everything, including the present time, as input and reads no store, so the same props
 * give the same page.
 */
export const StatisticsPage = (input: AudienceInput) => {
  const { viewersNow, peak, watchLabel, messages, reactions, byDestination, chart } = summarizeAudience(input);
  // This text is both a key of `figures` and what the note below compares with, so the two
  // wordings must change together.
  const viewers = input.isVero ? 'Viewers now' : 'Viewers at the end';
  // The order of the keys is the order on the page.
  const figures = {
    [viewers]: viewersNow.toLocaleString(),
    'Peak viewers': peak.toLocaleString(),
    'Watch time': watchLabel,
    Messages: messages.toLocaleString(),
    Reactions: reactions.toLocaleString(),
  };
  // At least 1, so that a chart with only zeros does not divide 0 by 0. With a maximum of 50, a
  // bar for 25 viewers becomes 25 / 50 * 188 = 94 px high.
  const top = Math.max(1, chart.max);
  const from = clockTime(chart.from);
  const to = clockTime(chart.to);
  // A dash replaces all figures until something is reported. One chat message is enough to show
  // them all, with 0 viewers as a real 0.
  return (
    <SurfacePage>
      <Figures
        figures={Object.entries(figures).map(([name, value]) => ({
          name,
          value: isCounted(input) ? value : '-',
          note: name === 'Viewers now' && input.isVero ? 'Vero now' : 'This broadcast',
        }))}
      />
      <PageSection title="Viewers over time">
        {chart.bars.length > 0 ? (
          <Bars
            label={`Viewers from ${from} to ${to}, at most ${chart.max}`}
            bars={chart.bars.map(({ at, count }) => ({
              key: at,
              heightPx: Math.round((count / top) * HIGHEST_PX),
              tip: `${clockTime(at)} · ${count} viewer${count === 1 ? '' : 's'}`,
            }))}
            axis={[from, `at most ${top.toLocaleString()}`, input.isVero ? 'Now' : to]}
          />
        ) : (
          <p className="note">The chart fills in once a destination reports viewers during a broadcast.</p>
        )}
      </PageSection>
      <PageSection title="By destination">
        {byDestination.length === 0 && <p className="note">No destination has reported viewers yet.</p>}
        {byDestination.map(({ key, name, count, share }) => {
          // Each share is rounded by itself, so the sum can miss 100: three equal thirds show as
          // 33% each.
          const percent = Math.round(share * 100);
          return (
            <div key={key}>
              <p>
                {name} · {count.toLocaleString()} · {percent}%
              </p>
              <Progress label={name} percent={percent} />
            </div>
          );
        })}
      </PageSection>
    </SurfacePage>
  );
};

/** The page with the number of viewers over time and by destination. */
export const Statistics = () => {
  const isVero = useStudio((state) => state.isVero);
  const analytics = useStudio((state) => state.sessionAnalytics);
  // The clock starts at the time of mounting, also for a broadcast that has already ended.
  const [now, setNow] = useState(() => Date.now());
  // The tick goes on after the broadcast, but then sets nothing, so `now` keeps its last value.
  useTicks(RENEW_EVERY_MS, () => isVero && setNow(Date.now()));
  // The hooks inside the props run on every render in the same order, as React requires; do not
  // put them behind a condition.
  return (
    <StatisticsPage
      viewCount={useStudio((state) => state.viewCount)}
      destinations={useStudio((state) => state.destinations)}
      reactionCount={useStudio((state) => state.reactionCount)}
      samples={analytics.viewerSamples}
      peakViewers={analytics.peakViewers}
      chatMessagesTotal={analytics.chatMessagesTotal}
      isVero={isVero}
      now={now}
    />
  );
};
