import { Check } from 'lucide-react';
import { useState } from 'react';
import { readStudioCapabilities } from '../../../config/studioCapabilities';
import { Button, Checkbox, Dialog, Icon } from '../../../ui';
import { useNews } from '../createNews';
import { filterReleaseForCapabilities, latestRelease, releaseNotes } from './releaseNotes';

/** `isAsked`: the operator opened the notes, so the dialog does not offer to hide them. */
export const WhatsNewDialog = ({ isAsked }: { isAsked: boolean }) => {
  const { closeWhatsNew } = useNews().actions;
  const [version, setVersion] = useState(latestRelease?.version);
  const [isForGood, setForGood] = useState(false);
  const [capabilities] = useState(readStudioCapabilities);
  const chosen = releaseNotes.find((release) => release.version === version) ?? latestRelease;
  if (!chosen) return null;
  const { summary, label, date, sections } = filterReleaseForCapabilities(chosen, { capabilities });
  const close = () => closeWhatsNew(isForGood);
  return (
    <Dialog
      title="What’s new"
      note={summary}
      closeLabel="Close what's new"
      className="news news--notes"
      bodyClassName="news__release"
      onClose={close}
      foot={
        <>
          {!isAsked && (
            <span className="grow">
              <Checkbox
                label="Don’t show this again until the next version"
                isChecked={isForGood}
                onChange={setForGood}
              />
            </span>
          )}
          <Button kind="main" data-first-focus onClick={close}>
            Got it
          </Button>
        </>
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
