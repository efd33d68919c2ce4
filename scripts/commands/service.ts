import '#service/main.ts';
