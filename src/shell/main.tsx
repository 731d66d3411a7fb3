// The app's entry.
import '../ui/styles';
import { bootApp } from './boot';
import { bootGuard } from './splash';

// In a task of its own: until then the page answers.
setTimeout(() => void bootApp().catch(bootGuard));
