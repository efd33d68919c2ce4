import type { Editor } from '@tiptap/core';
import { useLayoutEffect, useRef } from 'react';
import styles from './canvas-editor.module.css';

/** Shows the editor's own DOM, which is there before and after: going back to a tab builds nothing anew. */
export function EditorPaper({ editor }: { editor: Editor }) {
  const ref = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const { dom } = editor.view;
    const home = document.createElement('div');
    ref.current?.append(dom);
    return () => home.append(dom);
  }, [editor]);
  return <div ref={ref} className={styles.paper} />;
}
