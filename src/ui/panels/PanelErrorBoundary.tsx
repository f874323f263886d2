import { TriangleAlert } from 'lucide-react';
import { Component, type ErrorInfo, Fragment, type ReactNode } from 'react';
import { Button } from '../controls/Button';
import { copyTextToClipboard } from '../copyTextToClipboard';
import { BrandWordmark } from '../pictures/Brand';
import { Chip } from '../pictures/Marks';
import { ButtonPair } from './EmptyState';

/** Describes the failure only. The report contains nothing of the operator's work. */
export const panelErrorReport = (label: string, failure: unknown, componentStack: string): string => {
  const { message, name, stack } = (failure ?? {}) as Partial<Error>;
  return [
    `=== VarNelo Panel Error - ${label} ===`,
    `message: ${message || 'unknown error'}`,
    `name: ${name || 'Error'}`,
    'The live broadcast pipeline was NOT affected by this panel error.',
    '--- error stack ---',
    stack || '(no stack)',
    '--- component stack ---',
    componentStack || '(no component stack)',
  ].join('\n');
};

type PanelErrorBoundaryProps = {
  /** The name of this part of the Studio, for the operator. */
  label: string;
  onError?: (failure: unknown, componentStack: string) => void;
  children: ReactNode;
};

type PanelErrorBoundaryState = { failure: { error: unknown } | null; componentStack: string; mounts: number };

/** If a part of the Studio crashes, shows a card with a "Retry" button in its place. All other parts keep running. */
export class PanelErrorBoundary extends Component<PanelErrorBoundaryProps, PanelErrorBoundaryState> {
  override state: PanelErrorBoundaryState = { failure: null, componentStack: '', mounts: 0 };

  static getDerivedStateFromError = (error: unknown): Partial<PanelErrorBoundaryState> => ({ failure: { error } });

  override componentDidCatch(error: unknown, info: ErrorInfo) {
    const componentStack = info.componentStack ?? '';
    this.setState({ componentStack });
    try {
      this.props.onError?.(error, componentStack);
    } catch {
      // A failing listener must not break the card as well.
    }
    console.error(`[error-boundary:${this.props.label}]`, error);
  }

  /** Renders the part again with a new `key`, so that it starts with fresh state. */
  retry = () => this.setState(({ mounts }) => ({ failure: null, componentStack: '', mounts: mounts + 1 }));

  copyReport = () => {
    const { failure, componentStack } = this.state;
    copyTextToClipboard(panelErrorReport(this.props.label, failure?.error, componentStack)).catch(() => {});
  };

  override render() {
    if (!this.state.failure) return <Fragment key={this.state.mounts}>{this.props.children}</Fragment>;
    return (
      <div className="empty" data-tally="alert" role="alert">
        <BrandWordmark />
        <Chip tally="alert" icon={TriangleAlert} isBare>
          Panel needs attention
        </Chip>
        <h2>{this.props.label} has stopped.</h2>
        <p className="note">Everything else keeps running. Press Retry, or copy a report for support.</p>
        <ButtonPair>
          <Button kind="main" onClick={this.retry}>
            Retry
          </Button>
          <Button onClick={this.copyReport}>Copy report</Button>
        </ButtonPair>
      </div>
    );
  }
}
