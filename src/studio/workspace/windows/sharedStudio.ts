import { MODAL_DIALOG } from '../../../ui';
import { type StudioRuntime, watch } from '../../runtime';
import type { WorkspaceUi } from '../../selection';
import { useWorkspaceLayout } from '../frame/useWorkspaceLayout';

/** What the Studio's page holds for the windows that it has opened. */
export type SharedStudio = {
  runtime: StudioRuntime;
  ui: WorkspaceUi;
  /** An event in the Studio's page. */
  dispatch: (name: string, detail: unknown) => void;
};

declare global {
  interface Window {
    varneloStudio?: SharedStudio | undefined;
  }
}

/** A dialog of the main window that opens this soon after a press in another window is its result. */
const ANSWERS_WITHIN_MS = 2000;

const isPlain = (value: object): boolean => {
  const prototype = Object.getPrototypeOf(value);
  // Of any window: each has an `Object` of its own.
  return prototype === null || Object.getPrototypeOf(prototype) === null;
};

/** A record or a list, made anew in this page. Everything else stays what it is. */
const remade = (value: unknown): unknown => {
  if (Array.isArray(value)) return Array.from(value, remade);
  if (typeof value !== 'object' || value === null || !isPlain(value)) return value;
  return Object.fromEntries(Object.entries(value).map(([name, held]) => [name, remade(held)]));
};

type Functions = Record<string, unknown>;

/**
 * The same operations for a window beside the main one. One record that the production keeps and that such a window
 * has made would hold its whole document in memory, long after it was closed.
 */
const forWindows = <Given extends Functions>(operations: Given, onCall: (operation: string) => void): Given =>
  Object.fromEntries(
    Object.entries(operations).map(([name, operation]) => [
      name,
      typeof operation !== 'function'
        ? operation
        : (...given: unknown[]) => {
            onCall(name);
            return operation(...given.map(remade));
          },
    ]),
  ) as Given;

/** What a window reads stays as it is: some of it is asked for each picture. */
const servicesForWindows = (
  runtime: StudioRuntime,
  onCall: (operation: string) => void,
): StudioRuntime['services'] => ({
  ...Object.fromEntries(
    Object.entries(runtime.services as Record<string, { actions?: Functions }>).map(([name, service]) => [
      name,
      service.actions ? { ...service, actions: forWindows(service.actions, onCall) } : service,
    ]),
  ),
  [useWorkspaceLayout.areaName]: forWindows(useWorkspaceLayout.of(runtime), onCall),
});

/** Until it is called back, a window beside the main one finds the production here. */
export const shareStudio = ({ runtime, ui }: Pick<SharedStudio, 'runtime' | 'ui'>): (() => void) => {
  let calledAt = Number.NEGATIVE_INFINITY;
  // What a press in a window asks or opens stands in the main one, which may lie behind or be minimised.
  const comeForward = () => {
    if (performance.now() - calledAt > ANSWERS_WITHIN_MS) return;
    calledAt = Number.NEGATIVE_INFINITY;
    window.varnelo?.windows?.focusOwner?.();
  };
  const noteCall = (operation = '') => {
    calledAt = performance.now();
    // An ordinary browser asks by itself which screen is meant, in the tab of the Studio.
    if (operation === 'openScreenSourcePicker' && !window.varnelo?.desktop) comeForward();
  };
  const dialogs = new MutationObserver((changes) => {
    const added = changes.flatMap(({ addedNodes }) => [...addedNodes]);
    if (added.some((node) => node instanceof Element && node.querySelector(MODAL_DIALOG))) comeForward();
  });
  dialogs.observe(document.body, { childList: true });
  const stopWatching = watch(
    ui.store,
    ({ surface }) => surface,
    (surface) => surface && comeForward(),
  );

  window.varneloStudio = {
    runtime: { store: runtime.store, services: servicesForWindows(runtime, noteCall) },
    ui: forWindows(ui, noteCall),
    dispatch: (name, detail) => {
      noteCall();
      window.dispatchEvent(new CustomEvent(name, { detail: remade(detail) }));
    },
  };
  return () => {
    dialogs.disconnect();
    stopWatching();
    window.varneloStudio = undefined;
  };
};
