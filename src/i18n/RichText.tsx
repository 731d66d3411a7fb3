import { cloneElement, Fragment, type ReactElement, type ReactNode } from 'react';
import { fillIn, findText, type MessageKey, type MessageValues, useLanguage } from './translate';

type TagName = 'a' | 'b' | 'br' | 'code' | 'em';

const PLAIN_TAGS = { b: <b />, br: <br />, code: <bdi className="code" />, em: <em /> };

/**
 * A text with tags in it. The caller gives the element of a tag that does something, such as a link. Values are filled
 * in after the tags were read, so they never become markup.
 */
export function RichText(props: {
  of: MessageKey;
  values?: MessageValues;
  tags?: Partial<Record<TagName, ReactElement>>;
}) {
  useLanguage();
  const { values = {}, tags } = props;
  const elements: Partial<Record<string, ReactElement>> = { ...PLAIN_TAGS, ...tags };
  const parts = findText(props.of, values['count']).split(/(<\/?[a-z]+\/?>)/);

  /** Reads up to the closing tag, or to the end. */
  const read = (): ReactNode[] => {
    const children: ReactNode[] = [];
    for (let part = parts.shift(); part !== undefined; part = parts.shift()) {
      const [, closing, name = '', single] = /^<(\/?)([a-z]+)(\/?)>$/.exec(part) ?? [];
      const element = elements[name];
      const key = parts.length;
      if (!element) children.push(fillIn(part, values));
      else if (closing) break;
      else if (single) children.push(cloneElement(element, { key }));
      else children.push(cloneElement(element, { key }, ...read()));
    }
    return children;
  };
  return <Fragment>{read()}</Fragment>;
}
