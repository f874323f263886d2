export {
  type Confirmation,
  /** @internal Tests press keys without a window. */
  createWorkspaceUi,
  type OperatorSurfaceId,
  StudioUiProvider,
  useDeselectWhile,
  useStudioUi,
  useStudioUiState,
  type WorkspaceUi,
  WorkspaceUiProvider,
} from './workspaceUi';
