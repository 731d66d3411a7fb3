// The kit page, in development only: every component in its states. `?lang=mirror` turns it round and makes it longer.
import '../styles';
import { createRoot } from 'react-dom/client';
import { setLanguage, startLanguage } from '../../i18n/language';
import { applyStoredAppearance } from '../appearance';
import { ToastProvider } from '../Toasts';
import { Floating } from './Floating';
import './kit.css';
import { KitPage } from './KitPage';

const query = new URLSearchParams(location.search);
const show = query.get('show');
applyStoredAppearance();
await startLanguage();
await setLanguage(query.get('lang') ?? 'en');
createRoot(document.getElementById('root')!).render(
  <ToastProvider>{show ? <Floating show={show} /> : <KitPage />}</ToastProvider>,
);
