; Inequalities for one letter. Between the places where a side has no value or both are equal nothing changes.
(in-package :maxima)

; 3 > 2 says nothing of a letter.
(defun relations-of (x)
  (cond ((is-call x 'mlist 'mand) (mapcan 'relations-of (cdr x)))
        ((eq x t) nil)
        ((or (null x) (and (is-inequality x) (not (has-variables x)) (not (holds x)))) (refuse "nosolution")) ; x/|x| > 1 for x > 0
        (t (list x))))
(defun only-unknown (unknowns relations)
  (let ((named (unknowns-of unknowns relations)))
    (when (cdr named) (refuse "inequality"))
    (car named)))

; Those that come back with each turn are as many as lie between the ends.
(defun exact-zeros (e x)
  (let ((values (loop for solution in (solutions-or-none e x "nosolution" "nosolution-real" "always")
                      append (mapcar 'car (with-turns-between-ends solution (list x) *assumptions*)))))
    (when (some 'period-constants values) (refuse "ends"))
    (unless (every 'sure-number-at values) (refuse "unsure")) ; as 10^400
    (remove-if-not 'sure-real-at values)))
; Where e is 0; nil where that is refused for one of these reasons.
(defun solutions-or-none (e x &rest reasons)
  (let ((outcome (catch 'refused (list 'found (solve-single (list (list '(mequal simp) e 0)) x)))))
    (cond ((eq (car outcome) 'found) (cadr outcome))
          ((member (car outcome) reasons :test 'equal) nil)
          ((or (equal (car outcome) "unsure") (and (has-angle e x) (member nil (given-ends x *assumptions*)))) (refuse "ends"))
          ; Numbers have shown no zero of x + 1 - ln(x), for which there is no formula.
          ((and (equal (car outcome) "unsolved") (null (cdr (variables-in e)))) (note "found") nil)
          (t (refuse "unsolved")))))

; Zeros of what stands below a line, in a root, in a logarithm or in a sign are such places, too, also where both sides have it. Between
; them, each side has one formula.
(defun places-of-change (relation x)
  (if (is-call relation 'mor 'mand) (loop for part in (cdr relation) append (places-of-change part x)) (places-of-sides relation x)))
(defun places-of-sides (relation x)
  (flet ((is-other (e) ; which may change elsewhere, as gamma(x) does
           (and (involves e x) (not (or (turns-in e) (is-call e 'mlist 'mplus 'mtimes 'mexpt '%log '%atan '%sinh '%cosh '%tanh '%sin '%cos '%tan '%cot '%sec '%csc)))))
         (zeros (expressions) (loop for e in expressions unless (freeof x e) append (exact-zeros e x))))
    (let* ((places (zeros (append (turns-in relation) (zeros-in relation x)))) (sides (branches-between (make-list-of (cdr relation)) x places)))
      (when (some (lambda (both) (parts-where #'is-other both)) sides) (refuse "unsolved"))
      (append places (zeros (mapcar (lambda (both) (apply 'difference (cdr both))) sides))))))
; None where that is ln(0) or 1/0.
(defun branches-between (f x places &aux (ends (sort (mapcar 'sure-real-at places) '<)))
  (remove-duplicates (remove nil (loop for (a b) on (cons nil ends)
                                       collect (attempt (branch-at f x (cond ((and a b) (/ (+ a b) 2)) (a (+ a 1 (abs a))) (b (- b 1 (abs b))) (t 0.37d0))))))
                     :test 'alike1))

(defun is-true-at (relation x at)
  (flet ((holds-there (part) (is-true-at part x at)))
    (cond ((is-call relation 'mor) (some #'holds-there (cdr relation)))
          ((is-call relation 'mand) (every #'holds-there (cdr relation)))
          (t (compares-at relation x at)))))
(defun compares-at (relation x at)
  (let* ((sides (if (holds-double at) (cdr relation) (attempt (mapcar (lambda (side) (plain (resimplify (put-letter x at side)))) (cdr relation)))))
         (e (and sides (apply 'difference sides)))
         (sign (and e (with-value (x (sure-real-at at)) (and (every 'stays-real sides) (sign-of e))))))
    (and sign (member sign (ecase (caar relation) (mlessp '(-1)) (mleqp '(-1 0)) (mgreaterp '(1)) (mgeqp '(0 1)) (mnotequal '(-1 1)) (mequal '(0)))) t)))

; Of decimal places themselves, what is next to nothing beside its parts is 0. More digits tell of others, and of 1 - 10^500, which is no
; double.
(defun sign-of (e &aux (value (real-at e)) (size (magnitude-of e)))
  (cond ((and value (> (abs value) (max 1d-300 (* 1d-12 size)))) (round (signum value)))
        ((and value (has-variables e) (> size 1d-300)) 0)
        ((or value (null (number-at e))) (sure-sign e))))
(defun is-one-place (a b)
  (and (is-near (sure-real-at a) (sure-real-at b) 1d-10) (or (holds-double a) (holds-double b) (eql (sure-sign (difference a b)) 0))))

; What is assumed of the letter has to hold, too.
(defun ranges-where (relations x)
  (let* ((*is-generic* t) (*needs-all* t)
         (relations (append relations (remove-if-not (lambda (fact) (and (is-condition fact) (involves fact x))) *assumptions*)))
         (found (if (cdr (variables-in (make-list-of relations))) (refuse "inequality")
                    (loop for relation in relations append (places-of-change relation x))))
         (places (sort (remove-duplicates found :test 'is-one-place) (lambda (a b) (eql (sure-sign (difference b a)) 1))))
         (ranges nil) (begin nil) (is-open nil) (is-inside nil) (low '$minf))
    (labels ((holds-at (at) (every (lambda (relation) (is-true-at relation x at)) relations))
             (step (end part) (* (max 1 (* 1d-9 (abs end))) (/ part (- 1 part)))) ; 10^20 + 1 is 10^20 there
             (holds-between (a b)
               (let* ((p (if (eq a '$minf) nil (sure-real-at a))) (q (if (eq b '$inf) nil (sure-real-at b)))
                      (answers (loop for part in '(0.113d0 0.37d0 0.5d0 0.71d0 0.93d0)
                                     collect (holds-at (cond ((and p q (is-near p q 1d-6 1)) (plus a (times (fraction-of part) (difference b a)))) ; all digits of it
                                                             ((and p q) (+ p (* part (- q p)))) (p (+ p (step p part))) (q (- q (step q part)))
                                                             (t (* 9 (- part 0.47d0))))))))
                 (when (and (member t answers) (member nil answers)) (refuse "unsure"))
                 (car answers)))
             (start (at with-end) (setq is-inside t begin at is-open (not with-end)))
             (finish (at with-end) (setq is-inside nil) (push (range-between x begin (not is-open) at with-end) ranges)))
      (when (holds-between low (or (car places) '$inf)) (start '$minf nil))
      (loop for (place next) on places
            do (let ((here (holds-at place)) (behind (holds-between place (or next '$inf))))
                 (cond ((and is-inside (not (and here behind))) (finish place here) (when behind (start place nil)))
                       ((and (not is-inside) behind) (start place here))
                       ((and (not is-inside) here) (start place t) (finish place t)))))
      (when is-inside (finish '$inf nil)))
    (forget-note "conditional") ; |x| = x is solved by some x = c, and by all in the range
    (cond ((null ranges) (refuse (if (assoc "found" *notes* :test 'equal) "unsolved" "nosolution-real")))
          ((eq (car ranges) t) (refuse "always"))
          ((cdr ranges) (cons '(mor simp) (reverse ranges)))
          (t (car ranges)))))

(defun range-between (x a with-a b with-b)
  (flet ((relation (with-end) (if with-end '(mleqp simp) '(mlessp simp))))
    (cond ((and (eq a '$minf) (eq b '$inf)) t)
          ((eq a '$minf) (list (relation with-b) x b))
          ((eq b '$inf) (list (if with-a '(mgeqp simp) '(mgreaterp simp)) x a))
          ((eq a b) (list '(mequal simp) x a))
          ((eq with-a with-b) (list (relation with-a) a x b))
          (t (list '(mand simp) (list (relation with-a) a x) (list (relation with-b) x b))))))
