export {
  type Confirmation,
  createWorkspaceUi,
  type OperatorSurfaceId,
  StudioUiProvider,
  useDeselectWhile,
  useStudioUi,
  useStudioUiState,
  type WorkspaceUi,
  WorkspaceUiProvider,
} from './workspaceUi';
