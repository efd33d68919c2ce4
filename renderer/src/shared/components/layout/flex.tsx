import type { AllHTMLAttributes, CSSProperties, ElementType, Ref } from 'react';

interface FlexProps extends Omit<AllHTMLAttributes<HTMLElement>, 'as'> {
  as?: ElementType;
  /** Across the direction. */
  align?: 'start' | 'center' | 'end' | 'stretch' | 'baseline';
  /** Along the direction. */
  justify?: 'start' | 'center' | 'end' | 'between' | 'around' | 'evenly';
  ref?: Ref<HTMLElement>;
}

type Preset = Pick<FlexProps, 'align' | 'justify'>;

const distributions = {
  start: 'start',
  center: 'center',
  end: 'end',
  between: 'space-between',
  around: 'space-around',
  evenly: 'space-evenly',
} satisfies Record<NonNullable<FlexProps['justify']>, CSSProperties['justifyContent']>;

export const Column = createFlexFamily('column');
export const Row = createFlexFamily('row');

/** `Center` centres across, `Split` spreads its children apart, `Split.Center` does both. */
function createFlexFamily(direction: 'column' | 'row') {
  return Object.assign(createFlex(direction, {}), {
    Center: createFlex(direction, { align: 'center' }),
    Split: Object.assign(createFlex(direction, { justify: 'between' }), {
      Center: createFlex(direction, { align: 'center', justify: 'between' }),
    }),
  });
}

function createFlex(flexDirection: 'column' | 'row', preset: Preset) {
  // biome-ignore lint/correctness/noComponentHookFactories: made once, when the module loads.
  return function Flex({ as: Element = 'div', style, ...props }: FlexProps) {
    const { align, justify, ...rest } = { ...props, ...preset };
    const flex: CSSProperties = {
      display: 'flex',
      flexDirection,
      alignItems: align,
      justifyContent: justify && distributions[justify],
    };
    return <Element {...rest} style={{ ...flex, ...style }} />;
  };
}
