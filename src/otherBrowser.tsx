/*
 * Renders the other-browser screen on its own, provided the page has a root element.
 */
import './look/index.css';
import { createRoot } from 'react-dom/client';
import { OtherBrowserScreen } from './OtherBrowserScreen';

const root = document.getElementById('root');
if (root) createRoot(root).render(<OtherBrowserScreen />);
