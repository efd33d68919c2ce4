import '../samples/make-samples.ts';
