import '../look/index.css';
import { StrictMode } from 'react';
import { createRoot } from 'react-dom/client';
import {
  installDialogArrowKeys,
  installDialogDrag,
  installDoublePressGuard,
  installFocusKeeper,
  installIconTooltips,
} from '../ui';
import { Gallery } from './Gallery';

installDialogArrowKeys();
installDialogDrag();
installDoublePressGuard();
installFocusKeeper();
installIconTooltips();

const root = document.getElementById('root');
if (!root) throw new Error('The gallery has no root element.');
createRoot(root).render(
  <StrictMode>
    <Gallery />
  </StrictMode>,
);
