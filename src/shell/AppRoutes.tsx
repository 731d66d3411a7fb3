import { Suspense, useEffect } from 'react';
import { isDesktop } from '../platform/platformKind';
import { navigate, useRoute } from '../ui/route';
import { BootLoader } from './BootLoader';
import { Home } from './Home';
import { MainNav } from './MainNav';
import { navEntries } from './navModel';
import { fetchScreensWhenIdle, screens } from './screens';

const HOME = ['/', '/settings'];
const entries = navEntries(isDesktop(), (path) => HOME.includes(path) || path in screens);

export function AppRoutes() {
  const { path } = useRoute();
  const Screen = screens[path.startsWith('/explore/') ? '/explore' : path];
  const isHome = HOME.includes(path);
  const elsewhere = path === '/tools' ? '/?tab=tools' : '/';

  useEffect(fetchScreensWhenIdle, []);
  useEffect(() => {
    if (!isHome && !Screen) navigate(elsewhere, { replace: true });
  }, [isHome, Screen, elsewhere]);

  return (
    <MainNav entries={entries}>
      {isHome && <Home settings={path === '/settings'} />}
      {Screen && (
        <Suspense fallback={<BootLoader />}>
          <Screen />
        </Suspense>
      )}
    </MainNav>
  );
}
