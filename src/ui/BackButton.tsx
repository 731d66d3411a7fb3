import { Button } from './Button';
import { usePageBack } from './backStack';

interface BackButtonProps {
  disabled?: boolean;
  onClick: () => void;
  children: string;
}

/** Leads from a page to the one before. The phone's back key does the same, and nothing while this is disabled. */
export function BackButton(props: BackButtonProps) {
  usePageBack(() => {
    if (!props.disabled) props.onClick();
  });
  return <Button {...props} />;
}
