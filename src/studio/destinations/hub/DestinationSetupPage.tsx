/*
 * Lists what the connected accounts of one platform offer and lets the operator select from it.
 * Accounts and saved destinations from the store are combined into entries, which are split by
 * account, grouped by type and drawn as rows. A press travels back up to the page, which either
 * toggles an existing destination or adds a new one; the store then changes and the entries are
 * worked out again. The page also holds the stream title and the way to connect an account.
 */
import { Check } from 'lucide-react';
import type { ConnectedPlatformAccount } from '../../../../bridge/broadcast/platforms';
import { Button, EmptyState, Row, TextField } from '../../../ui';
import { useStudio } from '../../runtime';
import { useDestinations } from '../createDestinations';
import { platformLabel } from '../platforms/catalogue';
import { Picture } from '../platforms/Picture';
import { PlatformHelp } from '../platforms/PlatformHelp';
import { platformMark } from '../platforms/PlatformIcon';
import { showTitleHint } from '../records/showTitle';
import { LONGEST_TITLE } from '../records/texts';
import {
  type DestinationEntry,
  destinationNounFor,
  groupDestinationsByType,
  isBlocked,
  listAccountDestinations,
} from './destinationEntries';
import { FeaturePage } from './FeaturePage';
import { PlatformAccountActions } from './PlatformAccountActions';
import { PlatformConnectionStatus } from './PlatformConnectionStatus';
import { accountDisplayName, accountPicture, accountSubtitle } from './readableNames';

/**
 * The row gets a callback without arguments; the section has already bound it to the entry.
 */
type EntryRowProps = { entry: DestinationEntry; onPress: () => void };

const EntryRow = ({ entry, onPress }: EntryRowProps) => {
  const { name, type, isSelected, isAllowedStream, missingScopes } = entry;
  const status = () => {
    // Being blocked comes before being selected, so a blocked entry shows the missing permission
    // as its status even if it is selected. Its button is disabled as well.
    if (isBlocked(entry)) return 'Permissions required';
    return isSelected ? 'Selected for broadcast' : `Available ${type}`;
  };
  // Each condition gives either its text or false, and the filter drops the false ones. Missing
  // scopes `a` and `b` give "Missing permissions: a, b"; if streaming is not allowed either, both
  // lines appear. The texts differ from each other, so they can serve as keys.
  const warnings = [
    !isAllowedStream && 'Streaming is not allowed for this destination.',
    missingScopes.length > 0 && `Missing permissions: ${missingScopes.join(', ')}`,
  ].filter(Boolean);
  return (
    <Row
      picture={<Picture address={entry.picture} otherwise={platformMark(entry.account.platform)} />}
      name={name}
      more={
        <>
          {status()}
          {warnings.map((warning) => (
            <span key={String(warning)} className="hub__warning">
              {warning}
            </span>
          ))}
        </>
      }
      isOff={isBlocked(entry)}
    >
      <Button
        aria-label={`${isSelected ? 'Selected' : 'Add'}: ${name}`}
        aria-pressed={isSelected}
        disabled={isBlocked(entry)}
        {...(isSelected && { icon: Check })}
        onClick={onPress}
      >
        {isSelected ? 'Selected' : 'Add'}
      </Button>
    </Row>
  );
};

/**
 * `entries` must already be limited to this account, because the section draws all it receives.
 */
type AccountSectionProps = {
  account: ConnectedPlatformAccount;
  entries: DestinationEntry[];
  onAddAnother: () => void;
  onPress: (entry: DestinationEntry) => void;
};

/**
 * Each group takes its key from its first entry, so entry keys must be unique across the groups.
 * The Telegram note explains an empty list, which would otherwise look like a failed load.
 */
const AccountSection = ({ account, entries, onAddAnother, onPress }: AccountSectionProps) => {
  const { platform } = account;
  const platformName = platformLabel(platform);
  const name = accountDisplayName(account, platformName);
  return (
    <section className="hub__account" aria-label={name}>
      <div className="hub__bar">
        <Picture address={accountPicture(account)} otherwise={platformMark(platform)} />
        <div className="grow">
          <p className="cut">{name}</p>
          <p className="note cut">{accountSubtitle(account, platformName)}</p>
        </div>
        <PlatformAccountActions account={account} platformName={platformName} onAddAnother={onAddAnother} />
      </div>
      {platform === 'telegram' && entries.length === 0 && (
        <p className="note" role="status">
          No groups or channels to go live in yet. VarNelo lists the ones you created, or where you are an admin who can
          manage video chats. Your profile story is always there.
        </p>
      )}
      {groupDestinationsByType(platform, entries).map((group) => (
        <div key={group.entries[0]?.key}>
          <h4 className="legend hub__group">{group.label}</h4>
          <ul className="hub__list">
            {group.entries.map((entry) => (
              <EntryRow key={entry.key} entry={entry} onPress={() => onPress(entry)} />
            ))}
          </ul>
        </div>
      ))}
    </section>
  );
};

/**
 * Supplies the title and description that are spread into `FeaturePage`, so the names of the
 * returned fields must match its props.
 */
const describe = (platform: string, noun: string) => {
  const name = platformLabel(platform);
  // LinkedIn gets its own text because profile and organizations are offered together, and a
  // sentence about choosing one noun would not fit.
  if (platform === 'linkedin')
    return {
      title: 'Configure LinkedIn destinations',
      description:
        'Your personal profile and every eligible organization are loaded together. Select any combination without reconnecting or choosing an account type.',
    };
  // Goes by the first letter, in either case: "organization" gets "an" and "channel" gets "a". It
  // follows spelling, not sound, so a noun such as "hour" would get "a".
  const article = /^[aeiou]/i.test(noun) ? 'an' : 'a';
  return {
    title: `Configure ${noun}`,
    description: `Choose ${article} ${noun} on ${name}, then review which settings are managed by the platform before adding it to this production.`,
  };
};

/**
 * Both are optional: the platform falls back to `youtube`, and a missing `onChangeAccount` to
 * connecting the platform directly.
 */
type DestinationSetupPageProps = { platform?: string; onChangeAccount?: () => void };

/** The page that lists what the connected accounts of one platform offer. */
export const DestinationSetupPage = ({ platform = 'youtube', onChangeAccount }: DestinationSetupPageProps) => {
  const allAccounts = useStudio((state) => state.platformAccounts);
  const destinations = useStudio((state) => state.destinations);
  // The title belongs to the whole studio state, not to this platform, so an edit here shows
  // wherever the same field is read. The form around the field blocks submitting, since Enter
  // would otherwise make the browser load the page again.
  const title = useStudio((state) => state.streamTitle);
  const { setStreamTitle, addPlatformDestination, toggleDestination, connectHubPlatform } = useDestinations().actions;

  const name = platformLabel(platform);
  const accounts = allAccounts.filter((account) => account.platform === platform);
  // The entries are later shared out by comparing `entry.account` with the account object itself.
  // They therefore have to carry the same objects that are in `accounts`; copies with equal fields
  // would match no section.
  const entries = listAccountDestinations(platform, accounts, destinations);
  // Serves both the button of the empty state and "Add another account" in each section, so the
  // two start the same connection.
  const connect = onChangeAccount ?? (() => connectHubPlatform(platform));

  // Decided by whether a record exists, not by `isSelected`. An entry with a record that is
  // switched off is toggled by its id, which avoids adding the same destination a second time.
  const press = ({ record, item }: DestinationEntry) =>
    record ? toggleDestination(record.id) : addPlatformDestination(platform, item);

  // The noun comes from the type of the first entry. Without entries that type is undefined, and
  // the platform alone has to determine the noun.
  return (
    <FeaturePage eyebrow={name.toUpperCase()} {...describe(platform, destinationNounFor(platform, entries[0]?.type))}>
      <PlatformHelp platform={platform} />
      <PlatformConnectionStatus platform={platform} />
      <form onSubmit={(event) => event.preventDefault()}>
        <TextField
          label="Stream title"
          hint={useStudio(showTitleHint)}
          placeholder="Add a stream title"
          maxLength={LONGEST_TITLE}
          value={title}
          onChange={setStreamTitle}
        />
      </form>
      <div className="hub__bar">
        <p className="grow">{name} account destinations</p>
        <p className="note">{entries.filter(({ isSelected }) => isSelected).length} selected</p>
      </div>
      {accounts.length === 0 && (
        <EmptyState
          title="Not connected"
          text={`Connect ${name} to load the available profiles, channels and destinations.`}
        >
          <Button onClick={connect}>Connect {name}</Button>
        </EmptyState>
      )}
      {accounts.map((account) => (
        <AccountSection
          key={account.accountId}
          account={account}
          entries={entries.filter((entry) => entry.account === account)}
          onAddAnother={connect}
          onPress={press}
        />
      ))}
    </FeaturePage>
  );
};
