/*
 * Shows the notes of one release at a time, starting with the latest, with tabs to switch once
 * there is more than one. The selected version picks a release from the list, which is then
 * filtered by what this Studio can do before its sections are drawn. Closing the dialog and
 * pressing "Got it" go to different actions of the news store.
 */
import { Check } from 'lucide-react';
import { useState } from 'react';
import { readStudioCapabilities } from '../../../config/studioCapabilities';
import { Button, Dialog, Icon } from '../../../ui';
import { useNews } from '../createNews';
import { filterReleaseForCapabilities, latestRelease, releaseNotes } from './releaseNotes';

export const WhatsNewDialog = () => {
  const { closeNews, markNotesRead } = useNews().actions;
  const [version, setVersion] = useState(latestRelease?.version);
  // Passed without a call, so React runs it once on mount and the capabilities stay the same while
  // the dialog is open.
  const [capabilities] = useState(readStudioCapabilities);
  // Stays the unfiltered object from the list, because the tabs compare it by identity to mark the
  // selected one.
  const chosen = releaseNotes.find((release) => release.version === version) ?? latestRelease;
  // Must stay below the hooks, which React needs to run in the same order on each render.
  if (!chosen) return null;
  const { summary, label, date, sections } = filterReleaseForCapabilities(chosen, { capabilities });
  return (
    <Dialog
      title="What’s new"
      note={summary}
      closeLabel="Close what's new"
      className="news news--notes"
      bodyClassName="news__release"
      onClose={closeNews}
      foot={
        <Button kind="main" data-first-focus onClick={markNotesRead}>
          Got it
        </Button>
      }
    >
      {releaseNotes.length > 1 && (
        <div className="tabs" role="tablist" aria-label="Version history">
          {releaseNotes.map((release) => (
            <button
              key={release.version}
              type="button"
              className="tab"
              role="tab"
              aria-selected={release === chosen}
              onClick={() => setVersion(release.version)}
            >
              <strong>{release.label}</strong> {release.date}
            </button>
          ))}
        </div>
      )}
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls it. */}
      <p tabIndex={0}>
        <strong>{label}</strong> <span className="note">{date}</span>
      </p>
      {sections.map(({ heading, features }) => (
        <section key={heading}>
          <h3>{heading}</h3>
          <ul>
            {features.map(({ title, description }) => (
              <li key={title}>
                <Icon of={Check} />
                <span>
                  <strong>{title}</strong> {description}
                </span>
              </li>
            ))}
          </ul>
        </section>
      ))}
    </Dialog>
  );
};
