import type { DrawnNode } from './drawnTree';
import { WorkspaceSplit } from './WorkspaceSplit';
import { WorkspaceStack } from './WorkspaceStack';

export const WorkspaceNode = ({ node, foldsDown = false }: { node: DrawnNode; foldsDown?: boolean }) =>
  node.type === 'stack' ? <WorkspaceStack stack={node} foldsDown={foldsDown} /> : <WorkspaceSplit split={node} />;
