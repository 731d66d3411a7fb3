// The app's entry.
import '../ui/styles';
import { bootApp } from './boot';
import { bootGuard } from './splash';

bootApp().catch(bootGuard);
