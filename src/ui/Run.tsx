import './Run.css';

/** Something is under way. */
export function Run() {
  return <i className="run" />;
}
