import { useEffect, useState } from 'react';
import { listDesktopBackups } from '../../connection/desktopConfig';
import { TextField } from '../../ui/Field';
import { Select } from '../../ui/Select';

interface BackupPathProps {
  /** Names the list of backups that the host has found. */
  found: string;
  label: string;
  /** The label below that list. */
  orLabel?: string;
  placeholder: string;
  path: string;
  onChange: (path: string) => void;
}

/** A backup file on the desktop: one of those found, or any path. */
export function BackupPath({ found, label, orLabel = label, placeholder, path, onChange }: BackupPathProps) {
  const [paths, setPaths] = useState<string[]>([]);
  useEffect(() => {
    const show = (all: string[]) => {
      setPaths(all);
      if (all[0]) onChange(all[0]);
    };
    listDesktopBackups().then(show, () => {}); // a path can still be typed
    // oxlint-disable-next-line react/exhaustive-deps -- once, on entry
  }, []);
  return (
    <>
      {paths.length > 0 && (
        <div className="stack stack-close">
          <p className="label">{found}</p>
          <Select label={found} value={path} onChange={onChange}>
            {!paths.includes(path) && <option value={path}>{path || '…'}</option>}
            {paths.map((one) => (
              <option key={one} value={one}>
                {one.split(/[/\\]/).at(-1)}
              </option>
            ))}
          </Select>
        </div>
      )}
      <TextField label={paths.length > 0 ? orLabel : label} placeholder={placeholder} code value={path} onChange={onChange} />
    </>
  );
}
