import type { ComponentProps } from 'react';
import { classes } from './classes';
import './LinkButton.css';

/** A word that acts. */
export function LinkButton({ className, ...rest }: ComponentProps<'button'>) {
  return <button type="button" {...rest} className={classes('link', className)} />;
}
